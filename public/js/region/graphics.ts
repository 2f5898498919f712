// What a region's page needs to bring each graphic on air. A graphic that is not in this table gets no frame.
import type { RegionClientName } from "../../../contract/regions";
import { intro } from "../intro/graphic";
import { last4laps } from "../last4laps/graphic";
import { livepoints } from "../livepoints/graphic";
import { nameTagMarkup } from "../nametag-view";
import type { Graphic } from "../page/graphic";
import { poleposition } from "../poleposition/graphic";
import { racewinner } from "../racewinner/graphic";
import { standingsStage } from "../standings/stage";
import { tower } from "../tower/graphic";
import { trackmap } from "../trackmap/graphic";

export interface GraphicEntry extends Graphic {
  /** Imports the graphic's script, which starts by itself. */
  load: () => Promise<unknown>;
}
export type GraphicTable = Readonly<Partial<Record<RegionClientName, GraphicEntry>>>;

export const GRAPHIC_PAGES: GraphicTable = {
  corner: {
    markup: `
<div class="corner-stage">
  <div class="corner-graphic is-hidden" aria-hidden="true">
    <div class="corner-graphic__reveal">
      <span class="corner-graphic__turn">TURN</span>
      <span class="corner-graphic__number" id="cornerNumber"></span>
    </div>
  </div>
</div>`,
    styles: ["/css/corner.css"],
    load: () => import("../corner-app"),
  },
  tower: { ...tower, load: () => import("../tower-app") },
  trackmap: { ...trackmap, load: () => import("../trackmap-app") },
  trackmap3d: {
    markup: `
<div id="viewport" data-ratio="column">
  <div id="stage"></div>
  <div id="labels"></div>
  <div id="loading"><strong></strong><span></span></div>
</div>`,
    styles: ["/css/trackmap3d.css"],
    load: () => import("../trackmap3d-app"),
  },
  last4laps: { ...last4laps, load: () => import("../last4laps-app") },
  laptiming: {
    markup: '<div id="lt-wrap" class="lt-wrap"></div>',
    styles: ["/css/motion-background.css", "/css/laptiming.css"],
    load: () => import("../laptiming-app"),
  },
  nametag: {
    markup: nameTagMarkup(),
    styles: ["/css/motion-background.css", "/css/nametag.css"],
    load: () => import("../nametag-app"),
  },
  pitstop: {
    markup: '<div class="pitstop-stage"></div>',
    styles: ["/css/motion-background.css", "/css/pitstop.css"],
    load: () => import("../pitstop-app"),
  },
  racewinner: { ...racewinner, load: () => import("../racewinner-app") },
  poleposition: { ...poleposition, load: () => import("../poleposition-app") },
  livepoints: { ...livepoints, load: () => import("../livepoints-app") },
  information: {
    markup: '<div class="information-stage"></div>',
    styles: ["/css/information.css"],
    load: () => import("../information-app"),
  },
  championship: { ...standingsStage, load: () => import("../championship-app") },
  relative: {
    markup: '<div class="relative-stage" hidden></div>',
    styles: ["/css/motion-background.css", "/css/relative.css"],
    load: () => import("../relative-app"),
  },
  raceresults: { ...standingsStage, load: () => import("../raceresults-app") },
  pointsbyround: { ...standingsStage, load: () => import("../pointsbyround-app") },
  intro: { ...intro, load: () => import("../intro-app") },
  podium: {
    markup: '<div id="podiumOverlay" class="podium-overlay" hidden></div>',
    styles: ["/css/podium.css"],
    load: () => import("../podium-app"),
  },
};
