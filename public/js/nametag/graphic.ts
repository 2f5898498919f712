import type { Graphic } from "../page/graphic";
import { nameTagMarkup } from "./markup";

export const nametag: Graphic = {
  markup: nameTagMarkup(),
  styles: ["/css/motion-background.css", "/css/nametag.css"],
};
