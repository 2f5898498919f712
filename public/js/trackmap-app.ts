// The track map's page: hears where the cars are, live or replayed, and draws them on their circuit.
import type { HostMessages } from "../../contract/feed";
import { type DriverList, readDrivers } from "./common/drivers";
import { hasPlace } from "./common/places";
import { driverAccentColor } from "./driver-format";
import type { RegionVisibility } from "./page/graphic";
import { dim, openGraphic } from "./page/graphic-page";
import type { Race } from "./page/race-source";
import { clearCars, drawCars, resizeCanvas } from "./trackmap/cars";
import {
  hideCar,
  landOnTargets,
  moveCars,
  processTelemetry,
  resetTelemetryAnchors,
  restartFrameClock,
} from "./trackmap/motion";
import { NO_HAZARD, state } from "./trackmap/state";
import { alignTrack, fitTrack, loadTrack, renderTrackHazards } from "./trackmap/track";
import { wsLog } from "./ws-client";

const container = document.getElementById("trackmap-container")!;
let drivers: DriverList = new Map();
/** For the host's log, which is told how it was before the newest message. */
let wasReplayed = false;

// Nothing is drawn while either of them is off.
let isInRegion = true;
let isVisible = true;

resizeCanvas();
addEventListener("resize", () => {
  resizeCanvas();
  fitTrack();
});
document.addEventListener("visibilitychange", () => {
  if (!document.hidden) resumeDrawing();
});
openGraphic("trackmap", {
  race: { begin: beginRace, sessionInfo: processSessionInfo, frame: takeFrame, positions: takeOrder },
  hears: {
    TrackMapConfig: applySettings,
    RegionConfig: ({ regions }) => alignTrack(regions.trackmap),
    PlaybackModeState({ trackmap }) {
      wsLog(`[trackmap] PlaybackModeState ${trackmap} enabled=${Boolean(trackmap)} snap=${wasReplayed}`);
      if (!state.isReplayed) wsLog("[trackmap] Playback OFF → re-rendering live");
    },
    HighlightSnapshotEnd: () => wsLog("[trackmap] HighlightSnapshotEnd → clearing, re-rendering"),
  },
  region: followRegion,
});
requestAnimationFrame(draw);

function draw(ts: number): void {
  requestAnimationFrame(draw);
  if (!isInRegion || !isVisible) return;
  moveCars(ts);
  drawCars(ts);
}

/** A region that says nothing of it shows the map. */
function followRegion(visibility: Partial<RegionVisibility> | null): void {
  const wasInRegion = isInRegion;
  isInRegion = visibility?.active !== false;
  if (isInRegion && !wasInRegion) resumeDrawing();
}

function resumeDrawing(): void {
  landOnTargets();
  restartFrameClock();
}

/** The next sample says where the cars are. The circuit and the settings stay. */
function beginRace({ isLive }: Race, why: string): void {
  state.isReplayed = !isLive;
  queueMicrotask(() => {
    wasReplayed = !isLive;
  });
  resetTelemetryAnchors();
  if (why !== "restart") return;
  restartFrameClock();
  state.camCarIdx = -1;
  state.trackHazard = NO_HAZARD;
  for (const car of state.cars) {
    hideCar(car);
    car.position = -1;
  }
  renderTrackHazards();
  clearCars();
}

function processSessionInfo({ sessionInfo }: Race): void {
  const trackId = Number(sessionInfo?.WeekendInfo?.TrackID ?? Number.NaN);
  if (Number.isInteger(trackId) && trackId !== state.trackId) void loadTrack(trackId);
  drivers = readDrivers(sessionInfo, drivers);
  for (const car of state.cars) {
    const driver = drivers.get(car.carIdx);
    if (!driver) continue;
    const { code3, code3First, isPaceCar, isSpectator, colors, classColor } = driver;
    const carColor = driverAccentColor(colors, classColor);
    Object.assign(car, { code3, code3First, isPaceCar, isSpectator, carColor });
  }
}

function takeFrame({ isLive, frame }: Race, changes: Race["frame"]): void {
  // Nothing else moves a car, and a live sample that did not move would count as a stop.
  if (!isLive || changes.CarIdxLapDistPct) processTelemetry(frame);
  else state.camCarIdx = frame.CamCarIdx ?? state.camCarIdx;
}

function takeOrder({ positions: order }: Race): void {
  const { positions, meta } = order!;
  state.trackHazard = meta?.trackHazard ?? NO_HAZARD;
  renderTrackHazards();
  state.camCarIdx = meta?.camCarIdx ?? state.camCarIdx;
  if (!positions) return;
  const placed = positions.filter((position) => hasPlace(position, meta?.mode));
  const places = new Map(placed.map(({ carIdx, pos }) => [carIdx, pos]));
  for (const car of state.cars) car.position = places.get(car.carIdx) ?? 0;
}

function applySettings(message: HostMessages["TrackMapConfig"]): void {
  state.labelMode = message.labelMode ?? state.labelMode;
  for (const name of ["highlightLeader", "highlightCam", "showSpectators"] as const) {
    state[name] = Boolean(message[name] ?? state[name]);
  }
  dim(container, message);
  isVisible = message.visible ?? isVisible;
  container.style.visibility = isVisible ? "" : "hidden";
  if (isVisible) restartFrameClock();
  else clearCars();
}
