// Seasons of which some table was wrong, until that was mended.

import type { RoundStory, SeasonStory } from "./season-story";

const quiet: RoundStory = {
  ...{ fate: "driven", races: 1, second: "ownEvent", finish: ["ann", "jim", "jim7", "bot1", "ole"] },
  ...{ hasGuest: false, voidsLate: false, changes: [], deeds: [] },
};

export const FOUND: SeasonStory[][] = [
  // A race is written down without a class while a guest has one of his own.
  [
    {
      ...{ classes: "one", hasCalendar: true },
      rounds: [
        { ...quiet, fate: "missed" },
        { ...quiet, hasGuest: true },
      ],
    },
  ],
];
