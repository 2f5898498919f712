import { setText } from "./write";

/** Each digit has a cell: the face draws a "1" half as wide as a "0", and a running clock would tremble. */
export function writeRunningDigits(element: HTMLElement, text: string): void {
  if (element.textContent === text) return;
  while (element.childElementCount > text.length) element.lastElementChild!.remove();
  for (const [index, character] of [...text].entries()) {
    const cell = element.children[index] ?? element.appendChild(document.createElement("span"));
    setText(cell, character);
    cell.classList.toggle("running-digit", character >= "0" && character <= "9");
  }
}
