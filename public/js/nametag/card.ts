// Fills the cards. Their coming and going is the business of motion.ts, their look that of the style sheet.

import { setDriverFlag } from "../driver-flag";
import { marqueFontText } from "../driver-format";

/** What stands on one card. */
export interface NameTagData {
  pos: number | string;
  firstName: string;
  surname: string;
  /** Empty for none. */
  country: string;
  carNumber: string;
  primaryColor: string;
}

const SURNAME_STRETCH = 1.11;
const SURNAME_INSET = 20;
const NUMBER_INSET = 8;

export const wrap = document.querySelector<HTMLElement>(".nametag-wrap")!;
export const mainCard = wrap.querySelector<HTMLElement>(".nametag")!;
/** The other driver's of an overtake. */
export const pairCard = wrap.querySelector<HTMLElement>(".nametag--pair")!;

let flagStore: ParentNode = document.createDocumentFragment();
let pen: CanvasRenderingContext2D | null = null;

export function showFlagsFrom(store: ParentNode): void {
  flagStore = store;
}

/** The cards that come and go together. */
export function tagGroup(): HTMLElement[] {
  return pairCard.hidden ? [mainCard] : [mainCard, pairCard];
}

/** The second card joins the first where it is in its motion. */
export function showPairCard(): void {
  wrap.classList.add("is-pair");
  pairCard.className = `${mainCard.className} nametag--pair`;
  for (const offset of ["--nt-phase-offset", "--nt-exit-offset"]) {
    pairCard.style.setProperty(offset, mainCard.style.getPropertyValue(offset));
  }
  pairCard.hidden = false;
}

export function hidePairCard(): void {
  wrap.classList.remove("is-pair");
  pairCard.className = "nametag nametag--pair";
  pairCard.hidden = true;
  // It is wider alone.
  fitSurname(mainCard);
  setNameTagNumber(mainCard, partOf(mainCard, "nt-num-fill").textContent ?? "");
}

export function populateTag(data: NameTagData, card: HTMLElement): void {
  card.style.setProperty("--nt-driver-color", data.primaryColor);
  // Browser sources of older streaming software cannot mix colours in a style sheet.
  card.style.setProperty("--nt-driver-glow", `${data.primaryColor}47`);
  writePosition(card, data.pos);
  write(card, "nt-firstname", marqueFontText(data.firstName));
  write(card, "nt-lastname", marqueFontText(data.surname));
  write(card, "nt-country-name", marqueFontText(data.country));
  setFlagInto(partOf(card, "nt-country-flag"), data.country);
  fitSurname(card);
  setNameTagNumber(card, data.carNumber);
}

export function writePosition(card: HTMLElement, position: number | string): void {
  write(card, "nt-pos-num", String(position));
}

/** The last driver's flag never stays beside a new name. */
export function setFlagInto(slot: HTMLElement, flairName: string): boolean {
  const isShown = flairName !== "" && setDriverFlag(slot, flairName, flagStore);
  if (!isShown) slot.replaceChildren();
  return isShown;
}

export function setNameTagNumber(card: HTMLElement, number: string): void {
  write(card, "nt-num-fill", number);
  write(card, "nt-num-outline", number);
  const block = partOf(card, "nt-number-block");
  const size = Number.parseFloat(getComputedStyle(block).getPropertyValue("--nt-num-outline-size"));
  const width = textWidth(partOf(card, "nt-num-outline"), number, size) + 2;
  const scale = Math.min(1, (block.clientWidth - 2 * NUMBER_INSET) / width);
  card.classList.toggle("nt-number-centered", scale < 1);
  card.style.setProperty("--nt-number-scale", String(scale));
  card.style.setProperty("--nt-number-art-width", `${Math.ceil(width * scale)}px`);
}

/** A surname is never cut: a long one is drawn narrower. */
function fitSurname(card: HTMLElement): void {
  const surname = partOf(card, "nt-lastname");
  const { fontSize, letterSpacing } = getComputedStyle(surname);
  const text = surname.textContent ?? "";
  const width =
    textWidth(surname, text, Number.parseFloat(fontSize)) + Number.parseFloat(letterSpacing) * text.length;
  const room = partOf(card, "nt-name-block").clientWidth - SURNAME_INSET;
  card.style.setProperty("--nt-surname-stretch", String(Math.min(SURNAME_STRETCH, room / width)));
}

/** Measured beside the page, since a card may be in the middle of its entry. */
function textWidth(element: HTMLElement, text: string, size: number): number {
  const { fontWeight, fontFamily } = getComputedStyle(element);
  pen ??= document.createElement("canvas").getContext("2d")!;
  pen.font = `${fontWeight} ${size}px ${fontFamily}`;
  return pen.measureText(text).width;
}

function write(card: HTMLElement, name: string, text: string): void {
  const part = partOf(card, name);
  if (part.textContent !== text) part.textContent = text;
}

function partOf(card: HTMLElement, name: string): HTMLElement {
  return card.querySelector<HTMLElement>(`.${name}`)!;
}
