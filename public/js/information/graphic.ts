import type { Graphic } from "../page/graphic";

export const information: Graphic = {
  markup: `<div class="information-stage"></div>`,
  styles: ["/css/information.css"],
};
