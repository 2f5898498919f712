import { expect, test } from "vitest";
import { championshipOf, type SeasonMoment } from "./championship";
import { pointsRows } from "./live-points";
import { readSeason } from "./season-file";

test("a gain in thirds of points doesn't end in a row of nines", () => {
  const drivers = ["Ann", "Bo"];
  const races = [{ event: 1, round: 1, track: "Spa", drivers }];
  const { season } = readSeason(JSON.stringify({ points: [25, 8.33], races }));
  const Drivers = drivers.map((UserName, CarIdx) => ({ UserName, CarIdx, CarNumber: `${CarIdx}` }));
  const moment = {
    session: { WeekendInfo: { LeagueID: 9, SubSessionID: 2 }, DriverInfo: { Drivers } },
    season,
    live: {
      positions: [1, 0].map((carIdx) => ({ carIdx, lapsComplete: 3 })),
      meta: { mode: "RACE", sessionNum: 0 },
    },
  } as unknown as SeasonMoment;
  const championship = championshipOf(moment, { scope: "allDivisions", division: 0 });
  if ("refused" in championship) throw new Error(championship.refused);
  const { topLiveRows } = pointsRows(championship, moment);
  expect(topLiveRows.map(({ liveGain }) => liveGain).sort()).toEqual([25, 8.33]);
});
