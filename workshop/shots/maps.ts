// The flat map, the 3D map and who drives around the camera's car.

import type { Page } from "playwright-core";
import { type ConfigSections, DEFAULT_REGION_POSITIONS } from "../../contract/configuration";
import { TRACKMAP3D_PREVIEW_SIZES } from "../../contract/regions";
import { type Clip, green, incident, inRace, lastLap, type Moment, PICTURE, region } from "./moment";
import { frameOf, inRows } from "./takes";

/** Close-ups, where the field passes a little after the moment begins. */
const LINE_CLIP = { x: 1600, y: 8, width: 160, height: 50 };
const CORNERS_CLIP = { x: 1440, y: 20, width: 160, height: 120 };

const map3d = (name: string, at: string, settings: Partial<ConfigSections["trackmap3d"]>): Moment => ({
  name: `trackmap3d-${name}`,
  at,
  address: region("trackmap3d"),
  is3d: true,
  prepare: async (call) => {
    await call("setRegionItemOutputs", "trackmap3d", "trackmap3d", { game: true, obs: true });
    await call("setTrackMap3dConfig", settings);
  },
  take: (page) => map3dStanding(page, TRACKMAP3D_PREVIEW_SIZES[settings.format ?? "column"]),
});

export const MAPS: readonly Moment[] = [
  {
    name: "relative",
    at: inRace(green + 500),
    address: region("extra"),
    prepare: (call) => call("setRegionItemOutputs", "extra", "relative", { game: true, obs: true }),
  },
  { name: "trackmap-grid", at: inRace(green - 60), address: region("trackmap") },
  { name: "trackmap-race", at: inRace(green + 500), address: region("trackmap") },
  {
    name: "trackmap-codes",
    at: inRace(green + 500),
    address: region("trackmap"),
    prepare: (call) =>
      call("setTrackMapConfig", { labelMode: "code3", highlightLeader: true, highlightCam: true }),
  },
  // Slow cars count as a hazard only once the host has seen them race.
  { name: "trackmap-hazard", at: inRace(incident - 15), address: region("trackmap"), take: mapWithHazard },
  {
    name: "trackmap-line",
    at: "race+608",
    address: region("trackmap"),
    take: (page) => glideRow(page, LINE_CLIP),
  },
  {
    name: "trackmap-corners",
    at: "race+600",
    address: region("trackmap"),
    take: (page) => glideRow(page, CORNERS_CLIP),
  },
  map3d("start", inRace(green + 6), {}),
  map3d("start-wide", inRace(green + 6), { format: "wide" }),
  map3d("fight", inRace(green + 500), {}),
  map3d("fight-wide", inRace(green + 500), { format: "wide" }),
  map3d("closest", inRace(green + 500), { format: "vertical", zoom: 1 }),
  map3d("whole", inRace(green + 500), { zoom: 0 }),
  map3d("whole-wide", inRace(green + 500), { format: "wide", zoom: 0 }),
  map3d("night", inRace(lastLap - 60), { format: "square", hourAuto: false, hour: 21 }),
  map3d("qualifying", "qualify+560", { format: "wide" }),
];

/** Without a graphics card, a picture takes a second. So the map is told how far to go. */
async function map3dStanding(page: Page, size: { width: number; height: number }): Promise<Buffer> {
  const frame = frameOf(page, "trackmap3d");
  await frame.locator("body.ready").waitFor({ state: "attached", timeout: 180_000 });
  const advance = (seconds: number) =>
    frame.evaluate((time) => {
      (window as unknown as { __trackMap3d: { advance(seconds: number): void } }).__trackMap3d.advance(time);
    }, seconds);
  // The cars' speeds are known after some samples.
  for (let second = 0; second < 4; second++) {
    await advance(1);
    await page.waitForTimeout(1000);
  }
  await advance(0.2);
  const { x, y } = DEFAULT_REGION_POSITIONS.trackmap3d;
  const place = { x: Math.round(PICTURE.width * x) - size.width, y: Math.round(PICTURE.height * y) };
  return page.screenshot({ clip: { ...place, ...size } });
}

async function mapWithHazard(page: Page): Promise<Buffer> {
  await frameOf(page, "trackmap").locator("#track-hazards path").first().waitFor({ timeout: 60_000 });
  await page.waitForTimeout(300);
  return page.screenshot();
}

/** Cars on their way, as fast as pictures can be taken but no faster than this. */
async function glideRow(page: Page, clip: Clip): Promise<Buffer> {
  const pictures: Buffer[] = [];
  for (let picture = 0; picture < 24; picture++) {
    pictures.push(await page.screenshot({ clip }));
    await page.waitForTimeout(250);
  }
  return inRows(page, pictures, clip, 6);
}
