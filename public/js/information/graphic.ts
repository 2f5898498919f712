import type { Graphic } from "../common/graphics";

export const information: Graphic = {
  markup: `<div class="information-stage"></div>`,
  styles: ["/css/motion-background.css", "/css/information.css"],
  load: () => import("./main"),
};
