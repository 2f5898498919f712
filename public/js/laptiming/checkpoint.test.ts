import { expect, test } from "vitest";
import { type FollowedCards, followCards } from "../../../tests/support/lap-cards";
import { cardPlaces } from "../laptiming-presentation";
import { cardContent } from "./card-content";
import { createCardRow, updateCards } from "./card-row";
import { applyPositions, applySessionInfo, createCardSession, noteSession, timeCars } from "./card-session";
import { captureLapTimingPresentation, restoreLapTimingPresentation } from "./checkpoint";

const QUALIFYING = 1;
const WISHES = {
  maxCards: 3,
  isManual: false,
  manualDrivers: [],
  carsByHand: null,
};
/** The clock of the page that joins has nothing to do with that of the other one. */
const OTHER_CLOCK_MS = 4e9;

type Cards = Pick<FollowedCards, "session" | "row">;

test.each<[string, number]>([
  ["while a card comes in", 229.3],
  ["as a split drops in", 250.1],
  ["when a lap has just ended", 258.9],
  ["while a card fades", 311.3],
])("a page that joins %s draws the same cards from then on", (_, joinsAt) => {
  let joined: Cards | undefined;
  const differences: string[] = [];

  followCards(QUALIFYING, joinsAt + 15, ({ session, row, host, time, now }) => {
    if (joined) {
      joined.session.telemetry = session.telemetry;
      timeCars(joined.session, now + OTHER_CLOCK_MS);
      updateCards(joined.row, joined.session, WISHES, now + OTHER_CLOCK_MS);
      applyPositions(joined.session, host.positions());
      const drawn = picture(joined, time, now + OTHER_CLOCK_MS);
      const wanted = picture({ session, row }, time, now);
      if (drawn !== wanted) differences.push(`at ${time}: ${drawn} instead of ${wanted}`);
    } else if (time >= joinsAt) {
      joined = { session: createCardSession(), row: createCardRow() };
      applySessionInfo(joined.session, session.document, "all");
      noteSession(joined.session, QUALIFYING);
      applyPositions(joined.session, host.positions());
      const stored = JSON.parse(JSON.stringify(captureLapTimingPresentation(session, row, now)));
      restoreLapTimingPresentation(joined.session, joined.row, stored, now + OTHER_CLOCK_MS);
    }
  });
  expect(joined?.row.activeCards.length).toBeGreaterThan(0);
  expect(differences.slice(0, 1)).toEqual([]);
});

/** Milliseconds as the style sheet gets them. */
function picture({ session, row }: Cards, sessionTime: number, now: number): string {
  const cards = cardPlaces(row, now).map((place) => ({
    ...place,
    ...cardContent(session, place.carIdx, { now, sessionTime, useFirstName: false }),
  }));
  return JSON.stringify(cards, (key, value) =>
    /Ms$|Px$/.test(key) ? value && Math.round(value + 0.3) : value,
  );
}
