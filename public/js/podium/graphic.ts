// What the full-screen region's page inserts before the podium's script runs.
import type { Graphic } from "../common/graphics";

export const podium: Graphic = {
  markup: '<div id="podiumOverlay" class="podium-overlay" hidden></div>',
  styles: ["/css/podium.css"],
  load: () => import("../podium-app"),
};
