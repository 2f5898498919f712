// Cards from a page's console: whoever judges the look, or looks for a fault, calls one up and reads what shows.

import type { TimedShow } from "../../../contract/feed";
import type { Showing } from "./showing";

/** As if the operator had called it up. */
export function callUpCard<Content extends TimedShow>(
  showing: Showing<Content>,
  leaveMs: number,
  given: Omit<Content, "active" | "eventId" | "elapsedMs"> & Partial<Content>,
): void {
  const content = { active: true, eventId: `preview-${Date.now()}`, elapsedMs: 0, ...given } as Content;
  const { durationMs, elapsedMs } = content;
  showing.show(content, { forMs: durationMs - leaveMs, elapsedMs, byHand: true });
}

export function shownCard({ moment, source }: Showing<TimedShow>) {
  return { source, active: moment !== null, ...moment?.content, elapsedMs: moment?.elapsedMs };
}
