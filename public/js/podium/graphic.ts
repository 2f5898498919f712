// What the full-screen region's page inserts before the podium's script runs.
import type { Graphic } from "../page/graphic";

export const podium: Graphic = {
  markup: '<div id="podiumOverlay" class="podium-overlay" hidden></div>',
  styles: ["/css/podium.css"],
};
