import type { Graphic } from "../page/graphic";

export const relative: Graphic = {
  markup: `<div class="relative-stage" hidden></div>`,
  styles: ["/css/motion-background.css", "/css/relative.css"],
};
