/** Numbers and clock values are drawn in cells of equal width, words are not. */
export function isNumericGapText(text: unknown): boolean {
  return /^[+-]?\d+(:\d{2})?(\.\d+)?$/.test(String(text ?? "").trim());
}
