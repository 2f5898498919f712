// Writes into the page only what has changed: the browser would lay out and paint the same text again.

/** Answers whether it is another one. */
export function setText(node: Node, text: string): boolean {
  if (node.textContent === text) return false;
  node.textContent = text;
  return true;
}

export function setClass(element: HTMLElement, classes: string): void {
  if (element.className !== classes) element.className = classes;
}

/** Of the element's style. */
export function setVariable({ style }: HTMLElement, name: `--${string}`, value: string): void {
  if (style.getPropertyValue(name) !== value) style.setProperty(name, value);
}
