// The relative box: the cars around the one on camera, and how far away they are.

import { type DriverList, readDrivers } from "./common/drivers";
import { changedSettings, defaultSettings } from "./common/graphic-settings";
import { playerCarIdxOf } from "./laptiming/session-info";
import { leanOn, openGraphic } from "./page/graphic-page";
import { createRelative, type RelativeCard } from "./relative/card";
import { relativeSnapshot, withFaltering } from "./relative/live-model";
import type { RelativeSnapshot } from "./relative/model";

/** Gaps that change with every frame cannot be read. */
const NEW_VALUES_EVERY_MS = 1000;

const stage = document.querySelector<HTMLElement>(".relative-stage")!;
let card: RelativeCard | null = null;
let isOpening = false;
let settings = defaultSettings("relative");
let drivers: DriverList = new Map();
let playerCarIdx: number | null = null;
let hasRegion = true;
let wasVisible = false;
/** A moment ago. */
let lastSeen: RelativeSnapshot | null = null;
let lastRender = Number.NEGATIVE_INFINITY;
let timer: ReturnType<typeof setTimeout> | undefined;

const page = openGraphic("relative", {
  race: {
    begin(_, why) {
      lastSeen = null;
      // A replay's order comes in a moment, and the box need not leave for it.
      if (why === "restart") render();
      lastRender = Number.NEGATIVE_INFINITY;
    },
    sessionInfo({ sessionInfo }) {
      drivers = readDrivers(sessionInfo, drivers);
      playerCarIdx = sessionInfo && playerCarIdxOf(sessionInfo);
      if (page.race.positions) render();
    },
    positions: queueRender,
  },
  region({ active }) {
    hasRegion = active;
    render();
  },
  hears: {
    RelativeConfig(message) {
      settings = changedSettings("relative", settings, message);
      render();
    },
    RegionConfig: ({ regions }) => leanOn(stage, regions.extra),
  },
});

function queueRender(): void {
  timer ??= setTimeout(render, Math.max(0, lastRender + NEW_VALUES_EVERY_MS - performance.now()));
}

function render(): void {
  clearTimeout(timer);
  timer = undefined;
  const { positions, clock } = page.race;
  // The box stays as it was while its region fades it out.
  if (!hasRegion) {
    card?.setPaused(true);
    wasVisible = false;
    return;
  }
  lastRender = performance.now();
  const seen = positions && relativeSnapshot(positions, drivers, settings, playerCarIdx);
  const snapshot = positions && withFaltering(seen, lastSeen, positions);
  lastSeen = seen;
  // The pace car has no row. While it is on camera, the box stays as it was.
  const hasRows = snapshot !== null && !drivers.get(snapshot.referenceCarIdx)!.isPaceCar;
  stage.hidden = !hasRows && !(snapshot && wasVisible);
  if (hasRows && !card) void openCard(snapshot);
  if (hasRows) card?.update(snapshot);
  card?.setPaused(clock?.paused === true);
  const isVisible = !stage.hidden && card !== null;
  if (isVisible && !wasVisible) card?.show();
  wasVisible = isVisible;
}

async function openCard(snapshot: RelativeSnapshot): Promise<void> {
  if (isOpening) return;
  isOpening = true;
  try {
    card = await createRelative(stage, snapshot);
  } finally {
    isOpening = false;
  }
  render();
}
