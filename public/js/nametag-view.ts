// The name tag's two cards: that of the driver on camera, and one for the other driver of an overtake.

import { styleSize } from "./common/style-size";
import { textWidth } from "./common/text-fit";
import { setText } from "./common/write";
import { motionBackgroundMarkup } from "./motion-background";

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

/** Right beside the card's edge, or in the middle when it takes all the room there is. */
export function setNameTagNumber(card: HTMLElement, number: string): void {
  write(card, "nt-num-fill", number);
  write(card, "nt-num-outline", number);
  const block = partOf(card, "nt-number-block");
  const size = styleSize(block, "--nt-num-outline-size");
  const width = textWidth(partOf(card, "nt-num-outline"), number, size) + 2;
  const scale = Math.min(1, (block.clientWidth - 2 * styleSize(card, "--nt-number-inset")) / width);
  card.classList.toggle("nt-number-centered", scale < 1);
  card.style.setProperty("--nt-number-scale", String(scale));
  card.style.setProperty("--nt-number-art-width", `${Math.ceil(width * scale)}px`);
}

export function write(card: HTMLElement, name: string, text: string): void {
  setText(partOf(card, name), text);
}

export function partOf(card: HTMLElement, name: string): HTMLElement {
  return card.querySelector<HTMLElement>(`.${name}`)!;
}
