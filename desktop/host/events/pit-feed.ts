// Keeps the pages' pit cards running: their clocks go on by themselves for only a moment.

import type { PitCard } from "../../../contract/feed";
import type { Audience, Feed, Page } from "../feed/feed";

/** Pages take a card off when a list comes without it, and one list may be lost on the way. */
const EMPTY_FOR_S = 0.5;

export interface PitFeed {
  /** For every live frame. Only each second one is sent. */
  send(sessionTime: number, isLive: (page: Page) => boolean): void;
}

export function createPitFeed(feed: Feed, cardsFor: (audience: Audience) => (PitCard | null)[]): PitFeed {
  /** By audience: when a card last stood. */
  const stoodAt = new Map<string, number>();
  let frames = 0;

  // A page that opens in the middle, or was too slow for the last list, gets the present one.
  feed.keep("PitstopShow", (audience) => ({ cards: cardsFor(audience) }));

  return {
    send(sessionTime, isLive) {
      if (frames++ % 2 > 0) return;
      const compose = (audience: Audience) => {
        const cards = cardsFor(audience);
        const key = `${audience.target} ${audience.carClassId}`;
        if (cards.length > 0) stoodAt.set(key, sessionTime);
        const sinceS = Math.abs(sessionTime - (stoodAt.get(key) ?? Number.NEGATIVE_INFINITY));
        return sinceS < EMPTY_FOR_S ? { cards } : undefined;
      };
      feed.send("PitstopShow", compose, isLive);
    },
  };
}
