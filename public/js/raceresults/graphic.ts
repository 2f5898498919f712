import { standingsGraphic } from "../standings/stage";

export const raceresults = standingsGraphic(() => import("./main"));
