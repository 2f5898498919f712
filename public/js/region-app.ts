import { GRAPHIC_PAGES } from "./region/graphics";
import { startRegionPage } from "./region/region-page";

startRegionPage(GRAPHIC_PAGES);
