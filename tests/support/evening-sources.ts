// The sources of an evening's streaming software, which has habits of its own, and the game's windows beside them.

import type { Target } from "../../contract/regions";
import type { Graphic } from "./air-pages";
import { type EveningPage, openEveningPage, openRegionPage } from "./evening-page";
import { openBrowserAt, slowDown } from "./page-socket";

/**
 * Of the stream's sources: they are closed whenever no scene shows them, or in a preview then, are there before any host runs, or on a PC
 * that is too slow.
 */
export type Habit = "closesHidden" | "previewsHidden" | "opensFirst" | "isSlow";

/** Milliseconds. The host notices within two pings that a page is behind, and lets it catch up. */
export const latenessOf = (habit?: Habit): number => (habit === "isSlow" ? 10_000 : 0);

/** Nobody answers there. */
const NO_HOST = "http://127.0.0.1:1";

export function createSources(graphics: readonly Graphic[], habit?: Habit) {
  let origin = NO_HOST;
  let pages: EveningPage[] = [];
  /** It holds the stream's pages. */
  let around: ReturnType<typeof openRegionPage> | undefined;
  slowDown(habit === "isSlow");

  function open(on: readonly Target[]): void {
    pages.push(...on.flatMap((target) => graphics.map((item) => openEveningPage({ origin }, item, target))));
    if (on.includes("obs")) around = openRegionPage({ origin }, loadAnew);
  }
  function close(on: readonly Target[]): void {
    if (on.includes("obs")) around?.close();
    for (const { page, close: leave } of pages) if (on.includes(page.target)) leave();
    pages = pages.filter(({ page }) => !on.includes(page.target));
  }
  function loadAnew(): void {
    close(["obs"]);
    open(["obs"]);
  }

  return {
    get pages(): readonly EveningPage[] {
      return pages;
    },
    open,
    close,
    /** The host that follows has other files. */
    outdate() {
      for (const page of pages) page.outdate();
    },
    /** Those that are open find it by themselves. */
    followHost(host: { origin: string }) {
      ({ origin } = host);
      openBrowserAt(origin);
    },
    /** The stream turns to a scene without them, or back. */
    hide(isHidden: boolean) {
      if (habit === "closesHidden") {
        if (isHidden) close(["obs"]);
        else open(["obs"]);
        return;
      }
      for (const { page } of pages) {
        if (page.target !== "obs") continue;
        if (habit === "previewsHidden") page.isPreviewed = isHidden;
        else page.isHidden = isHidden;
        page.report();
      }
    },
  };
}
