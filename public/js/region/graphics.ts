// What a region's page needs to bring each graphic on air. A graphic that is not in this table gets no frame.
import type { RegionClientName } from "../../../contract/regions";
import { corner } from "../corner/graphic";
import { information } from "../information/graphic";
import { intro } from "../intro/graphic";
import { laptiming } from "../laptiming/graphic";
import { last4laps } from "../last4laps/graphic";
import { livepoints } from "../livepoints/graphic";
import { nametag } from "../nametag/graphic";
import type { Graphic } from "../page/graphic";
import { pitstop } from "../pitstop/graphic";
import { podium } from "../podium/graphic";
import { poleposition } from "../poleposition/graphic";
import { racewinner } from "../racewinner/graphic";
import { relative } from "../relative/graphic";
import { standingsStage } from "../standings/stage";
import { tower } from "../tower/graphic";
import { trackmap } from "../trackmap/graphic";
import { trackmap3d } from "../trackmap3d/graphic";

export interface GraphicEntry extends Graphic {
  /** Imports the graphic's script, which starts by itself. */
  load: () => Promise<unknown>;
}
export type GraphicTable = Readonly<Partial<Record<RegionClientName, GraphicEntry>>>;

export const GRAPHIC_PAGES: GraphicTable = {
  corner: { ...corner, load: () => import("../corner-app") },
  tower: { ...tower, load: () => import("../tower-app") },
  trackmap: { ...trackmap, load: () => import("../trackmap-app") },
  trackmap3d: { ...trackmap3d, load: () => import("../trackmap3d-app") },
  last4laps: { ...last4laps, load: () => import("../last4laps-app") },
  laptiming: { ...laptiming, load: () => import("../laptiming-app") },
  nametag: { ...nametag, load: () => import("../nametag-app") },
  pitstop: { ...pitstop, load: () => import("../pitstop-app") },
  racewinner: { ...racewinner, load: () => import("../racewinner-app") },
  poleposition: { ...poleposition, load: () => import("../poleposition-app") },
  livepoints: { ...livepoints, load: () => import("../livepoints-app") },
  information: { ...information, load: () => import("../information-app") },
  championship: { ...standingsStage, load: () => import("../championship-app") },
  relative: { ...relative, load: () => import("../relative-app") },
  raceresults: { ...standingsStage, load: () => import("../raceresults-app") },
  pointsbyround: { ...standingsStage, load: () => import("../pointsbyround-app") },
  intro: { ...intro, load: () => import("../intro-app") },
  podium: { ...podium, load: () => import("../podium-app") },
};
