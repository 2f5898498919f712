import { standingsGraphic } from "../standings/stage";

export const pointsbyround = standingsGraphic(() => import("./main"));
