// Sees when a page over the game has fallen over, as on a PC that has run out of memory. The web engine tells nobody, and leaves its own
// error page there.

import type { Page } from "../feed/feed";

type WindowPage = Pick<Page, "path" | "target">;

/** Whoever hears from pages that may be in such a window. */
export interface WindowPages {
  onGreeted(listener: (page: WindowPage) => void): void;
  onGone(listener: (page: WindowPage) => void): void;
}

/** One that only reloads is back long before, also on a PC that has its hands full. */
const BACK_WITHIN_MS = 20_000;

/** `loadAnew` answers whether there still is a window for the page, and is called until the page is back. Answers how to end that. */
export function followFalls(
  sources: readonly WindowPages[],
  loadAnew: (path: string) => boolean,
): () => void {
  /** With each of their frames. */
  const pages = new Set<WindowPage>();
  const looks = new Map<string, NodeJS.Timeout>();

  function lookLater(path: string): void {
    clearTimeout(looks.get(path));
    looks.set(path, setTimeout(look, BACK_WITHIN_MS, path).unref());
  }

  function look(path: string): void {
    const isThere = [...pages].some((page) => page.path === path);
    if (!isThere && loadAnew(path)) lookLater(path);
  }

  for (const { onGreeted, onGone } of sources) {
    onGreeted((page) => {
      if (page.target === "game") pages.add(page);
    });
    onGone((page) => {
      if (pages.delete(page)) lookLater(page.path);
    });
  }
  return () => {
    pages.clear();
    for (const timer of looks.values()) clearTimeout(timer);
  };
}
