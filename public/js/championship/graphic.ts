import { standingsGraphic } from "../standings/stage";

export const championship = standingsGraphic(() => import("./main"));
