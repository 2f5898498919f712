// What a region page needs to bring each graphic on air. A graphic that is not in this table gets no frame.
import type { RegionClientName } from "../../../contract/regions";
import { championship } from "../championship/graphic";
import { corner } from "../corner/graphic";
import { information } from "../information/graphic";
import { intro } from "../intro/graphic";
import { laptiming } from "../laptiming/graphic";
import { last4laps } from "../last4laps/graphic";
import { livepoints } from "../livepoints/graphic";
import { nametag } from "../nametag/graphic";
import { pitstop } from "../pitstop/graphic";
import { podium } from "../podium/graphic";
import { pointsbyround } from "../pointsbyround/graphic";
import { poleposition } from "../poleposition/graphic";
import { raceresults } from "../raceresults/graphic";
import { racewinner } from "../racewinner/graphic";
import { relative } from "../relative/graphic";
import { tower } from "../tower/graphic";
import { trackmap } from "../trackmap/graphic";
import { trackmap3d } from "../trackmap3d/graphic";

export interface Graphic {
  /** Inserted into the page's body before the script runs. */
  markup: string;
  /** Style sheets beside the shared ones, by their served addresses, such as "/css/tower.css". */
  styles: readonly string[];
  /** Imports the graphic's script, which starts by itself: `() => import("../tower/main")`. */
  load: () => Promise<unknown>;
}
export type GraphicTable = Readonly<Partial<Record<RegionClientName, Graphic>>>;

export const GRAPHIC_PAGES: GraphicTable = {
  corner,
  tower,
  trackmap,
  trackmap3d,
  last4laps,
  laptiming,
  nametag,
  pitstop,
  racewinner,
  poleposition,
  livepoints,
  information,
  championship,
  relative,
  raceresults,
  pointsbyround,
  intro,
  podium,
};
