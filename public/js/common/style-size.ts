/** A number that stands in the style sheet, under its own name, where the script needs it too. */
export function styleSize(element: Element, name: `--${string}`): number {
  return Number.parseFloat(getComputedStyle(element).getPropertyValue(name));
}
