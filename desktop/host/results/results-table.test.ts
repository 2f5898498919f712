import { expect, test } from "vitest";
import type { RaceResultsShow } from "../../../contract/feed";
import type { SeasonMoment } from "./championship";
import { raceResults } from "./results-table";

test.each([
  [1, ["1 LAP", "+2.500"]],
  [2, ["2 LAPS", "+1 LAP"]],
])("what a race over %i laps says of its first two", (laps, times) => {
  const ResultsPositions = [
    { CarIdx: 1, Position: 1, LapsComplete: laps, Time: 0 },
    { CarIdx: 2, Position: 2, LapsComplete: 1, Time: 2.5 },
  ];
  const session = {
    DriverInfo: {
      Drivers: ["Ann Berg", "Bo Dorn"].map((UserName, at) => ({ UserName, CarIdx: at + 1, CarNumber: "7" })),
    },
    SessionInfo: { Sessions: [{ SessionNum: 0, SessionType: "Race", ResultsPositions }] },
  };
  const live = { positions: [], meta: { mode: "RACE", sessionNum: 0 } } as unknown as SeasonMoment["live"];
  const moment = { session, live, areResultsKnown: true, camera: undefined, season: undefined };
  const { ready } = raceResults(moment, { of: () => undefined } as never) as { ready: RaceResultsShow };
  expect(ready.pages![0]!.map(({ cells }) => cells[1]!.text)).toEqual(times);
});
