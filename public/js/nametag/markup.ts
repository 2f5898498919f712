// The name tag's two cards: that of the driver on camera, and one for the other driver of an overtake.

import { motionBackgroundMarkup } from "../motion-background";

export function nameTagMarkup(): string {
  return `<div class="nametag-wrap">${cardMarkup("main")}${cardMarkup("pair")}</div>`;
}

function cardMarkup(card: "main" | "pair"): string {
  const part = (name: string, content = "") =>
    `<div class="${name}"${card === "main" ? ` id="${name}"` : ""}>${content}</div>`;
  const attributes =
    card === "main" ? `class="nametag" id="nametag"` : `class="nametag nametag--pair" hidden`;
  const country = part("nt-country-name") + part("nt-country-flag");
  const name = part("nt-firstname") + part("nt-lastname") + part("nt-country-row", country);
  return `
<div ${attributes}>
  ${motionBackgroundMarkup("nt-background")}
  ${part("nt-pos", part("nt-pos-num") + part("nt-position-wipe"))}
  ${part("nt-name-block", part("nt-name-inner", name))}
  ${part("nt-number-block", part("nt-num-fill") + part("nt-num-outline"))}
</div>`;
}
