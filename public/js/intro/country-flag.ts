// A country's flag as a picture of its own, which the film can draw.

import { ensureFlagsLoaded, standaloneDrawing } from "../driver-flag";

/** The film does not wait for longer, and does without. */
const PATIENCE_MS = 3000;
const SIZE = { width: 640, height: 480 };

/** Null for a country whose flag nobody has. */
export async function countryFlag(country: string): Promise<string | null> {
  if (!country) return null;
  const tooLate = new Promise<null>((resolve) => setTimeout(resolve, PATIENCE_MS, null));
  const store = await Promise.race([ensureFlagsLoaded(), tooLate]);
  if (!store) console.warn("[intro] Country flags unavailable:", "they did not arrive in time");
  const drawing = store?.querySelector(`.flag[FlairName="${CSS.escape(country)}"] svg`);
  if (!drawing) return null;
  const bytes = new TextEncoder().encode(standaloneDrawing(drawing, SIZE));
  return `data:image/svg+xml;base64,${btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""))}`;
}
