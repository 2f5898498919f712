// The typefaces of the cards, which only pages need that show any.

import { loadStyleSheet } from "../common/style-sheet";

const FACES = ["Tarvel Name", "Tarvel Script", "Tarvel Title", "Replay LAP", "Replay Number"];

let sheet: Promise<HTMLLinkElement> | undefined;

/** Resolves once a canvas can write this text in every face of the cards. */
export async function loadTypefaces(text: string): Promise<void> {
  sheet ??= loadStyleSheet("/css/type.css");
  try {
    await sheet;
    await Promise.all(FACES.map((face) => document.fonts.load(`1em "${face}"`, text)));
  } catch (error) {
    // A face that once failed stays so for as long as its sheet is there, and would take all later cards with it.
    void sheet?.then((link) => link.remove()).catch(() => {});
    sheet = undefined;
    throw error;
  }
}
