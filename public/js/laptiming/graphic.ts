import type { Graphic } from "../common/graphics";

export const laptiming: Graphic = {
  markup: `<div id="lt-wrap" class="lt-wrap"></div>`,
  styles: ["/css/motion-background.css", "/css/laptiming.css"],
  load: () => import("./main"),
};
