/*
 * Checks the ground's borders, the spacing of the spectators, the share in each team's colours and
 * the places of the flags. One crowd of 6000 is laid out once and read by most of the tests. The
 * expected numbers hold for these seeds, so another order of random draws in the layout can change
 * them.
 */
import { describe, expect, test } from "vitest";
import { crowdFlagLayout, crowdGroundAllowed, crowdLayout, crowdSupporterLayout } from "./crowd-layout";
import { PODIUM_DRIVERS } from "./event-data";
import { seeded } from "./materials";

const positions = crowdLayout(6000, seeded(371));
const TEAMS = [1, 2, 3].map((rank) => ({ rank, color: "#e8590c" }));

test.each<[string, number, number, boolean]>([
  ["on the stage", 0, 4.94, false],
  ["right before the stage", 0, 4.95, true],
  ["in the lane beside it", -11, 9, false],
  ["where the lane ends", -11, 9.4, true],
  ["behind the stage", 13.39, -8, false],
  ["beside what is behind it", 13.4, -8, true],
  ["beyond the fence", 24.61, 20, false],
])("a place %s", (_, x, z, isAllowed) => {
  expect(crowdGroundAllowed(x, z)).toBe(isAllowed);
});

describe("spectators", () => {
  test("stand apart, and the same ones come first however many there are", () => {
    // Holds because the whole ground is filled and shuffled before the list is cut to the count.
    expect(crowdLayout(50, seeded(371))).toEqual(positions.slice(0, 50));
    const [x, , z] = positions[0]!;
    const others = positions.slice(1).map((other) => Math.hypot(other[0] - x, other[2] - z));
    expect(Math.min(...others)).toBeGreaterThanOrEqual(0.48);
  });

  test("are never fewer than were asked for", () => {
    // 6738 is what the grid, the spacing and this seed leave standing; changing one of them moves
    // the number.
    expect(() => crowdLayout(6739, seeded(371))).toThrow("6738 people, not 6739");
  });

  test("who wear a team's colours crowd before the stage", () => {
    // Rank 1 gets 0.3 of 6000, which is 1800, and 0.8 of those, 1440, stand in front. The three
    // teams take 3000 together, so 3000 places keep rank 0.
    const { ranks, front, groups } = crowdSupporterLayout(positions, TEAMS, seeded(984));
    expect(groups).toEqual([
      { rank: 1, total: 1800, front: 1440 },
      { rank: 2, total: 600, front: 480 },
      { rank: 3, total: 600, front: 480 },
    ]);
    expect([...front].filter((i) => ranks[i] === 1)).toHaveLength(1440);
    expect(ranks.filter((rank) => rank === 0)).toHaveLength(3000);
  });

  test("don't cheer for a driver without a colour", () => {
    const { ranks, groups } = crowdSupporterLayout(positions, [{ rank: 1 }, TEAMS[1]!], seeded(984));
    expect(groups).toHaveLength(1);
    expect(ranks).not.toContain(1);
  });
});

test("the winner's flags fly in the first row, the field's behind those of the three", () => {
  const flags = crowdFlagLayout(positions, PODIUM_DRIVERS, [{ rank: 4, name: "Ada", country: "FR" }]);
  expect(flags).toHaveLength(17);
  // A flag moves to the spectator nearest to its planned spot, so z is only close to 10.
  expect(flags.slice(0, 8).every(({ country, z }) => country === "IT" && Math.abs(z - 10) < 1)).toBe(true);
  const second = flags.slice(8, 16).map(({ country }) => country);
  // Sorted, as the countries behind the front row are shuffled.
  expect(second.sort().join()).toBe("GB,GB,GB,GB,GB,IT,NL,NL");
  expect(flags[16]).toMatchObject({ country: "FR" });
  expect(flags[0]).toMatchObject({ yaw: 0, y: 3.45, width: 1.52, height: 0.93 });
});
