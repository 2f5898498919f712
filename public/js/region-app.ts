import { GRAPHIC_PAGES } from "./common/graphics";
import { startRegionPage } from "./common/region-page";

startRegionPage(GRAPHIC_PAGES);
