// Standings, points by round and race results, which fill the picture.

import { chequered, green, inRace, type Moment, region, type Taking } from "./moment";
import { frameOf, inRows } from "./takes";

/** From the first title to the second page, and how the table leaves. */
const CHAMPIONSHIP_FILM = [
  120, 300, 500, 900, 2600, 3700, 3950, 4150, 4250, 4400, 4550, 4700, 4850, 5000, 5300, 5650, 6000, 12_000,
  22_400, 22_600, 22_900, 23_100, 30_000, 39_700,
];
const RESULTS_FILM = [
  200, 500, 1500, 2900, 3300, 3700, 5500, 6700, 7000, 7190, 7350, 7500, 7700, 8500, 11_500, 11_900, 12_050,
  12_200, 12_350, 12_550, 12_900, 13_300, 15_000, 39_700,
];

const film = (name: string, at: string, ...what: Parameters<typeof tableFilm>): Moment => ({
  name,
  at,
  address: region("fullscreen"),
  ...tableFilm(...what),
});

export const TABLES: readonly Moment[] = [
  film("championship-film", inRace(green - 60), "Championship", CHAMPIONSHIP_FILM),
  film("raceresults-film", inRace(chequered + 100), "RaceResults", RESULTS_FILM),
  film("raceresults-qualifying", inRace(green - 60), "RaceResults", [1500, 5500, 7500, 9000]),
  film(
    "pointsbyround-film",
    inRace(green - 60),
    "PointsByRound",
    [1500, 4500, 4600, 4750, 4900, 5100, 5650, 8000],
  ),
];

/** Pages of the full-screen tables bring any moment of their film on screen, and stop it there. */
export function tableFilm(
  table: "Championship" | "RaceResults" | "PointsByRound",
  moments: readonly number[],
  size = { width: 960, height: 540 },
): Taking {
  const item = table.toLowerCase();
  const hook = `__${table[0]!.toLowerCase()}${table.slice(1)}`;
  return {
    // Taking the pictures takes its time.
    prepare: (call) => call(`set${table}Config`, { showDuration: 300 }),
    async take(page, call) {
      await page.setViewportSize(size);
      await call("showOverlayNow", item);
      const frame = frameOf(page, item);
      await frame.locator(".standings-stage.is-on").waitFor({ timeout: 60_000 });
      const content = await frame.evaluate(`${hook}State()`);
      const pictures: Buffer[] = [];
      for (const elapsedMs of moments) {
        const shown = { ...(content as object), elapsedMs, durationMs: 40_000, paused: true };
        await frame.evaluate(`${hook}Preview(${JSON.stringify(shown)})`);
        pictures.push(await page.screenshot());
      }
      return inRows(page, pictures, size, Math.min(4, moments.length));
    },
  };
}
