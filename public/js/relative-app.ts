// The relative box: the cars around the one on camera, and how far away they are.

import { type DriverList, readDrivers } from "./common/drivers";
import { changedSettings, defaultSettings } from "./common/graphic-settings";
import { ensureFlagsLoaded } from "./driver-flag";
import { playerCarIdxOf } from "./laptiming/session-info";
import { driveMotionBackground } from "./motion-background";
import { leanOn, openGraphic } from "./page/graphic-page";
import { createRelative } from "./relative/card";
import { relativeSnapshot } from "./relative/live-model";
import { buildRelative } from "./relative/model";

/** Gaps that change with every frame cannot be read. */
const NEW_VALUES_EVERY_MS = 1000;

const stage = document.querySelector<HTMLElement>(".relative-stage")!;
const card = createRelative(stage);
let settings = defaultSettings("relative");
let drivers: DriverList = new Map();
let playerCarIdx: number | null = null;
let flags: ParentNode | null = null;
let hasRegion = true;
let wasVisible = false;
let lastRender = Number.NEGATIVE_INFINITY;
let timer: ReturnType<typeof setTimeout> | undefined;

const page = openGraphic("relative", {
  race: {
    begin(_, why) {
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
void ensureFlagsLoaded().then((store) => {
  flags = store;
  render();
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
    wasVisible = false;
    return;
  }
  lastRender = performance.now();
  const snapshot = positions && relativeSnapshot(positions, drivers, settings, playerCarIdx);
  const model = snapshot && buildRelative(snapshot);
  // The pace car has no row. While it is on camera, the box stays as it was.
  if (model) card.update(model, flags);
  stage.hidden = !snapshot || (!model && !wasVisible);
  if (!stage.hidden && !wasVisible) card.show();
  wasVisible = !stage.hidden;
  if (positions) driveMotionBackground(card.background, positions.meta.sessionTime * 1000, clock);
}
