import type { Graphic } from "../page/graphic";

export const laptiming: Graphic = {
  markup: `<div id="lt-wrap" class="lt-wrap"></div>`,
  styles: ["/css/motion-background.css", "/css/laptiming.css"],
};
