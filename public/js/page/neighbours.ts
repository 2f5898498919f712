// What graphics of one region tell each other. Each has a frame of its own, and hears the others through the page that holds them.

const LAP_CARDS = "tarvel:lap-cards";
let toldCards = 0;

/** How many stand in a row: the name tag above takes their edges. */
export function tellLapCards(count: number): void {
  if (count === toldCards) return;
  toldCards = count;
  parent.dispatchEvent(new CustomEvent(LAP_CARDS, { detail: count }));
}

export function hearLapCards(listener: (count: number) => void): void {
  parent.addEventListener(LAP_CARDS, (event) => listener((event as CustomEvent<number>).detail));
}
