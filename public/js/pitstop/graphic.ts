import type { Graphic } from "../common/graphics";

export const pitstop: Graphic = {
  markup: `<div class="pitstop-stage"></div>`,
  styles: ["/css/motion-background.css", "/css/pitstop.css"],
  load: () => import("./main"),
};
