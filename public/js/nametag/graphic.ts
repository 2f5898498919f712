import { nameTagMarkup } from "../nametag-view";
import type { Graphic } from "../page/graphic";

export const nametag: Graphic = {
  markup: nameTagMarkup(),
  styles: ["/css/motion-background.css", "/css/nametag.css"],
};
