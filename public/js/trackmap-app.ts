// The track map's page: decides for every message whether live or replayed data moves the cars, and draws.
import type { HighlightSnapshot } from "../../contract/feed";
import type { LivePositions } from "../../contract/positions";
import type { SessionInfoRecord } from "../../contract/session-info";
import { MAX_CARS, type TelemetryDelta } from "../../contract/telemetry";
import { code3FirstOf, code3Of, driverAccentColor, parseDriverColors, safeDriverName } from "./driver-format";
import { dynamicField, isPaceCarRecord } from "./laptiming/session-info";
import type { RegionVisibility } from "./region-page";
import { isSpectatorFlag } from "./spectator-filter";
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
import { alignTrack, loadTrack, renderTrackHazards } from "./trackmap/track";
import { connectWS, type FeedEventArguments, type FeedEvents, wsLog } from "./ws-client";

const isGameTarget = new URLSearchParams(location.search).get("target") === "game";
const container = document.getElementById("trackmap-container")!;

// Kept up to date while a replay moves the cars, so that the map can return to the live race at once.
let _liveSessionInfo: SessionInfoRecord | undefined;
let liveTelemetry: TelemetryDelta = {};

// Nothing is drawn while either of them is off.
let _regionRenderActive = true;
let _configRenderActive = true;

resizeCanvas();
addEventListener("resize", resizeCanvas);
addEventListener("tarvel:region-visibility", followRegion);
document.addEventListener("visibilitychange", () => {
  if (!document.hidden) resumeDrawing();
});
connectWS({ client: "trackmap", onEvent: onMsg });
requestAnimationFrame(draw);

function draw(ts: number): void {
  requestAnimationFrame(draw);
  if (!_regionRenderActive || !_configRenderActive) return;
  moveCars(ts);
  drawCars(ts);
}

function followRegion(event: Event): void {
  const wasActive = _regionRenderActive;
  _regionRenderActive = (event as CustomEvent<RegionVisibility | undefined>).detail?.active !== false;
  if (_regionRenderActive && !wasActive) resumeDrawing();
}

function resumeDrawing(): void {
  landOnTargets();
  restartFrameClock();
}

function onMsg(...[kind, payload]: FeedEventArguments): void {
  switch (kind) {
    case "PlaybackSessionInfo":
      if (isForMap(payload.targets)) processSessionInfo(payload.sessionInfo);
      break;
    case "SessionInfo":
      _liveSessionInfo = payload;
      if (!state._hlSnapshotActive) processSessionInfo(payload);
      break;
    case "SessionRestart":
    case "Disconnected":
      resetLiveMapState();
      break;
    case "PlaybackModeState":
      followPlaybackMode(Boolean(payload["trackmap"]));
      break;
    case "HighlightSnapshot":
      applyHighlight(payload);
      break;
    case "HighlightSnapshotEnd":
      wsLog("[trackmap] HighlightSnapshotEnd → clearing, re-rendering");
      state._highlightPlaybackActive = false;
      syncPlaybackActivity();
      if (!state._hlSnapshotActive) resumeLiveMap();
      break;
    case "Telemetry":
      receiveTelemetry(payload);
      break;
    case "LivePositions":
      receivePositions(payload);
      break;
    case "TrackMapConfig":
      applySettings(payload);
      break;
    case "RegionConfig":
      alignTrack(payload.regions.trackmap);
      break;
  }
}

/** Without a list it is for every graphic. */
function isForMap(targets: Record<string, boolean> | undefined): boolean {
  return !targets || targets["trackmap"] === true;
}

// ---- Live and replay

function followPlaybackMode(isEnabled: boolean): void {
  const wasPlayback = state._hlSnapshotActive;
  state._playbackEnabled = isEnabled;
  syncPlaybackActivity();
  const isPlayback = state._hlSnapshotActive;
  // Every greeting carries the mode; only a change is worth a line in the host's log.
  if (isPlayback !== wasPlayback) {
    wsLog(`[trackmap] Playback ${isPlayback ? "ON" : "OFF → re-rendering live"}`);
  }
  if (!isPlayback) resumeLiveMap();
  else if (!wasPlayback) resetTelemetryAnchors();
}

function applyHighlight(snapshot: HighlightSnapshot): void {
  if (!isForMap(snapshot._playbackTargets)) return;
  if (!state._hlSnapshotActive) resetTelemetryAnchors();
  if (!snapshot._playbackTargets) state._highlightPlaybackActive = true;
  syncPlaybackActivity();
  processTelemetry(snapshot);
}

function syncPlaybackActivity(): void {
  state._hlSnapshotActive = state._playbackEnabled || state._highlightPlaybackActive;
}

/** The cars land on their live places at once. */
function resumeLiveMap(): void {
  resetTelemetryAnchors();
  if (_liveSessionInfo) processSessionInfo(_liveSessionInfo);
  processTelemetry(liveTelemetry);
}

function receiveTelemetry(delta: TelemetryDelta): void {
  Object.assign(liveTelemetry, delta);
  if (state._hlSnapshotActive) return;
  // Nothing else moves a car, and a sample that did not move would count as a stop.
  if (delta.CarIdxLapDistPct) processTelemetry(liveTelemetry);
  else state.camCarIdx = liveTelemetry.CamCarIdx ?? state.camCarIdx;
}

/** The circuit, the drivers and the settings stay. */
function resetLiveMapState(): void {
  // A host that went away in the middle of its highlights never says that they have ended.
  state._highlightPlaybackActive = false;
  syncPlaybackActivity();
  liveTelemetry = {};
  restartFrameClock();
  resetTelemetryAnchors();
  state.camCarIdx = -1;
  state.trackHazard = NO_HAZARD;
  for (const car of state.cars) {
    hideCar(car);
    car.position = -1;
  }
  renderTrackHazards();
  clearCars();
}

// ---- What the host says

function processSessionInfo(record: SessionInfoRecord | undefined): void {
  const trackId = Number(record?.WeekendInfo?.TrackID ?? Number.NaN);
  if (Number.isInteger(trackId) && trackId !== state.trackId) void loadTrack(trackId);
  const drivers = record?.DriverInfo?.Drivers;
  (Array.isArray(drivers) ? drivers : []).forEach((entry, at) => {
    const get = (key: string) => dynamicField(entry, key, at + 1);
    const car = state.cars[carIndex(get("CarIdx"))];
    if (!car) return;
    const classColor = classColorToHex(get("CarClassColor"));
    const name = safeDriverName(get("UserName") || get("DriverName"));
    car.carColor = driverAccentColor(parseDriverColors(get("CarDesignStr")), classColor);
    car.isPaceCar = isPaceCarRecord(get, name, String(get("CarNumber") ?? car.carIdx).replace(/^#/, ""));
    car.isSpectator = isSpectatorFlag(get("IsSpectator"));
    car.code3 = code3Of(name);
    car.code3first = code3FirstOf(name);
  });
}

/** -1, which no car has, for anything but a whole number from 0 to 63. */
function carIndex(value: unknown): number {
  const number = typeof value === "string" && value !== "" ? Number(value) : value;
  return Number.isInteger(number) && (number as number) < MAX_CARS ? (number as number) : -1;
}

function classColorToHex(value: unknown): string {
  const digits = /^(?:0x|#)?(?:[0-9a-f]{2})?([0-9a-f]{6})$/i.exec(String(value ?? ""))?.[1];
  return digits ? `#${digits}` : "#888888";
}

function receivePositions({ positions, meta, _playbackTargets }: LivePositions): void {
  const isLive = !_playbackTargets;
  if (isLive && state._playbackEnabled && !state._highlightPlaybackActive) return;
  if (!isForMap(_playbackTargets)) return;
  state.trackHazard = meta?.trackHazard ?? NO_HAZARD;
  renderTrackHazards();
  state.camCarIdx = meta?.camCarIdx ?? state.camCarIdx;
  if (!positions) return;
  for (const car of state.cars) car.position = 0;
  for (const { carIdx, pos } of positions) {
    const car = state.cars[carIndex(carIdx)];
    if (car) car.position = pos ?? 0;
  }
}

function applySettings(settings: FeedEvents["TrackMapConfig"]): void {
  const { visible, labelMode, highlightLeader, highlightCam, showSpectators } = settings;
  if (visible != null) {
    _configRenderActive = visible !== false;
    container.style.visibility = _configRenderActive ? "" : "hidden";
    if (_configRenderActive) restartFrameClock();
    else clearCars();
  }
  state.labelMode = labelMode ?? state.labelMode;
  state.highlightLeader = Boolean(highlightLeader ?? state.highlightLeader);
  state.highlightCam = Boolean(highlightCam ?? state.highlightCam);
  state.showSpectators = Boolean(showSpectators ?? state.showSpectators);
  const opacity = isGameTarget ? settings.opacity : settings.obsOpacity;
  if (opacity != null) container.style.opacity = String(Number(opacity) / 100);
}
