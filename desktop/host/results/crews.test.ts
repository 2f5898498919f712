import { expect, test } from "vitest";
import { createCrews } from "./crews";

test("a team's drivers stand in the order in which they drove, also after a restart of the host", () => {
  const driving = (UserName: string, TeamRacing = 1) => ({
    WeekendInfo: { TeamRacing },
    DriverInfo: { Drivers: [{ CarIdx: 3, UserName, TeamName: "Blue Team" }] },
  });
  const crews = createCrews();
  for (const name of ["Ada Berg", "Bea Lund", "Ada Berg"]) crews.follow(2, driving(name));
  const after = createCrews();
  after.goOnFrom(structuredClone(crews.standing()));
  after.follow(2, driving("Cy Cole"));
  expect(after.of(2, 3)).toEqual(["Berg", "Lund", "Cole"]);

  const alone = createCrews();
  alone.follow(2, driving("Ada Berg", 0));
  expect(alone.of(2, 3)).toEqual([]);
});
