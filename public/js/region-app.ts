import { GRAPHIC_PAGES } from "./graphics";
import { startRegionPage } from "./region-page";

startRegionPage(GRAPHIC_PAGES);
