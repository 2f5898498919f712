import { GRAPHICS } from "./graphics";
import { startRegionPage } from "./region-page";

startRegionPage(GRAPHICS);
