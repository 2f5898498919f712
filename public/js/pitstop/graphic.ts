import type { Graphic } from "../page/graphic";

export const pitstop: Graphic = {
  markup: `<div class="pitstop-stage"></div>`,
  styles: ["/css/motion-background.css", "/css/pitstop.css"],
};
