// Lists that are drawn four times a second, and change once in a while.

export interface Row {
  key: string | number;
  /** All that it shows: with the same in it, the row stays as it is, and keeps the focus. */
  shows: unknown;
  build(): HTMLElement;
}

export function createRowKeeper(list: HTMLElement): (rows: readonly Row[]) => void {
  let kept = new Map<Row["key"], { shown: string; element: HTMLElement }>();
  return (rows) => {
    const drawn: typeof kept = new Map();
    for (const { key, shows, build } of rows) {
      const shown = JSON.stringify(shows);
      const before = kept.get(key);
      drawn.set(key, before?.shown === shown ? before : { shown, element: build() });
    }
    for (const [key, { element }] of kept) if (drawn.get(key)?.element !== element) element.remove();
    // Only those that moved leave the page for it, or a list that somebody has open would close.
    let place = list.firstElementChild;
    for (const { element } of drawn.values()) {
      if (element === place) place = place.nextElementSibling;
      else list.insertBefore(element, place);
    }
    kept = drawn;
  };
}
