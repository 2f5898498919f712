import { expect, test } from "vitest";
import type { LivePositions } from "../../../contract/positions";
import { createCrews } from "./crews";

const racing = (car: { isInPit?: true; isFinished?: true } = {}, raceOver = false) =>
  ({ positions: [{ carIdx: 3, ...car }], meta: { sessionNum: 2, raceOver } }) as unknown as LivePositions;

test("a team's drivers stand in the order in which they drove, also after a restart of the host", () => {
  const driving = (UserName: string, TeamRacing = 1) => ({
    WeekendInfo: { TeamRacing },
    DriverInfo: { Drivers: [{ CarIdx: 3, UserName, TeamName: "Blue Team" }] },
  });
  const crews = createCrews();
  for (const name of ["Ada Berg", "Bea Lund", "Ada Berg"]) crews.follow(racing(), driving(name));
  const after = createCrews();
  after.goOnFrom(structuredClone(crews.standing()));
  after.follow(racing({ isInPit: true }), driving("Di Dahl"));
  after.follow(racing(), driving("Cy Cole"));
  after.follow(racing({ isFinished: true }), driving("Di Dahl"));
  after.follow(racing({}, true), driving("Di Dahl"));
  expect(after.of(2, 3)).toEqual(["Berg", "Lund", "Cole"]);

  const late = createCrews();
  late.follow(racing({}, true), driving("Ada Berg"));
  expect(late.of(2, 3)).toEqual(["Berg"]);

  const alone = createCrews();
  alone.follow(racing(), driving("Ada Berg", 0));
  expect(alone.of(2, 3)).toEqual([]);
});
