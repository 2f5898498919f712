import type { Graphic } from "../common/graphics";

export const relative: Graphic = {
  markup: `<div class="relative-stage" hidden></div>`,
  styles: ["/css/motion-background.css", "/css/relative.css"],
  load: () => import("./main"),
};
