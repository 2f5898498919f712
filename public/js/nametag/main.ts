// The name tag's page: names the driver on camera. Decides for every message whether live or replayed data rules, whose
// card it is and when it comes; motion.ts brings it on screen.

import type { HighlightSnapshot, HostMessages, ReplayedClip } from "../../../contract/feed";
import type { LivePositions, Position } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { TelemetryDelta } from "../../../contract/telemetry";
import { loadFlagStore } from "../driver-flag";
import { readableDriverColor } from "../driver-format";
import { DEFAULT_FLAIR, type SessionInfoSource } from "../laptiming/session-info";
import type { RegionVisibility } from "../region-page";
import { hidesSpectator } from "../spectator-filter";
import { connectWS, type FeedClient, type FeedEventArguments } from "../ws-client";
import {
  hidePairCard,
  mainCard,
  type NameTagData,
  pairCard,
  populateTag,
  showFlagsFrom,
  showPairCard,
  wrap,
  writePosition,
} from "./card";
import { driverSignature, type NameTagDriver, readDrivers } from "./drivers";
import { createTagMotion } from "./motion";
import { highlightPairCars, normalizeNameTagPresentation } from "./presentation";
import { followReplayCamera, NO_REPLAY_CAMERA, replayedMoment, replayedPresentation } from "./replay";

/** The camera must rest on a car this long: nobody reads a name in a quick cut. */
const CAMERA_SETTLE_MS = 3000;
/** The simulator reports no car for a moment when it changes cameras. */
const INVALID_CAMERA_GRACE_MS = 1000;
/** A host whose flags never arrive must not keep the tag off air. */
const FLAGS_WAIT_MS = 2000;
/** A card that another graphic has covered comes back only if it can still be read. */
const SHORTEST_RETURN_MS = 1000;
const NO_CAR = -1;
const NO_POSITION = "—";
/** Driver colours must be readable on it. */
const CARD_BACKGROUND = "#14141A";

const isGameTarget = new URLSearchParams(location.search).get("target") === "game";

let feed: FeedClient | null = null;
let reportedActivity: boolean | null = null;

let isEnabled = true;
let showSpectators = false;
let showDurationMs = 6000;

let drivers = new Map<number, NameTagDriver>();
let positions = new Map<number, number>();
/** Of the moment that rules the tag: live, or replayed. */
let telemetry: Partial<HighlightSnapshot> = {};
const carsWithoutDriver = new Set<number>();

// Kept up to date while a replay rules the tag, so that it can return to the live race at once.
let liveTelemetry: TelemetryDelta = {};
let liveSessionInfo: SessionInfoRecord | null = null;
let livePositions: LivePositions | null = null;

/** Whose data the card holds, on screen or not. */
let currentCarIdx = NO_CAR;
let currentDriverSignature = "";
/** Empty while one card shows. */
let pairSignature = "";

let observedCameraIdx: number | null = null;
let cameraChangedAt = 0;
let settleTimer: ReturnType<typeof setTimeout> | undefined;
let invalidCameraTimer: ReturnType<typeof setTimeout> | undefined;
/** Came on camera while another graphic had the region. */
let pendingRegionCarIdx: number | null = null;

/** The operator called a card up, which then outranks camera, replay and the graphic's own switch. */
let manual: { endsAt: number; carIdx: number | null; isShown: boolean } | null = null;

let isPlaybackEnabled = false;
let isHighlightPlayback = false;
/** Either of the two: replayed frames rule the tag. */
let isSnapshotActive = false;
let replayCamera = NO_REPLAY_CAMERA;

const motion = createTagMotion({ onActivity: reportOverlayActivity, onHidden: showPendingCar });

void init();

async function init(): Promise<void> {
  console.info("[nametag] Initializing...");
  addEventListener("tarvel:region-visibility", (event) => {
    setRegionPresentationPaused((event as CustomEvent<RegionVisibility>).detail.suspended === true);
  });
  const flags = loadFlagStore().then((store) => {
    showFlagsFrom(store);
    refillTag();
  });
  await Promise.race([flags, new Promise((resolve) => setTimeout(resolve, FLAGS_WAIT_MS))]);
  feed = connectWS({ client: "nametag", onEvent });
}

function onEvent(...[kind, payload]: FeedEventArguments): void {
  switch (kind) {
    case "PlaybackSessionInfo":
      if (!payload.targets || payload.targets["nametag"]) applySessionInfo(payload.sessionInfo);
      break;
    case "SessionInfo":
      liveSessionInfo = payload;
      if (!isSnapshotActive) applySessionInfo(payload);
      break;
    case "LivePositions":
      receivePositions(payload);
      break;
    case "Telemetry":
      Object.assign(liveTelemetry, payload);
      if (!isSnapshotActive) followTelemetry();
      break;
    case "PlaybackModeState":
      isPlaybackEnabled = Boolean(payload["nametag"]);
      followPlayback();
      break;
    case "HighlightSnapshot":
      applyReplayedFrame(payload);
      break;
    case "HighlightSnapshotEnd":
      endHighlights();
      break;
    case "SessionRestart":
    case "Disconnected":
      reset();
      break;
    case "NametagRequest":
      requestManualNameTag(payload);
      break;
    case "NametagConfig":
      applyConfig(payload);
      break;
    case "RegionConfig":
      wrap.dataset["align"] = payload.regions.bottom.alignX;
      break;
  }
}

// ---- What the host knows ----

function applySessionInfo(sessionInfo: SessionInfoSource): void {
  drivers = readDrivers(sessionInfo);
  if (telemetry.CamCarIdx != null) updateNameTag(telemetry.CamCarIdx);
  tryShowManualNameTag();
}

function receivePositions(payload: LivePositions): void {
  const targets = payload._playbackTargets;
  if (!targets) livePositions = payload;
  const isForTag = targets ? targets["nametag"] === true : isHighlightPlayback || !isPlaybackEnabled;
  if (!isForTag) return;
  applyPositions(payload.positions);
  if (payload.meta?.camCarIdx != null) updateNameTag(payload.meta.camCarIdx);
  tryShowManualNameTag();
}

function applyPositions(list: readonly Position[] | undefined): void {
  if (!Array.isArray(list)) return;
  positions = new Map(list.map(({ carIdx, pos }) => [carIdx, pos]));
}

function followTelemetry(): void {
  telemetry = liveTelemetry;
  if (telemetry.CamCarIdx != null) updateNameTag(telemetry.CamCarIdx);
  tryShowManualNameTag();
  if (isGameTarget) sendCheckpoint();
}

function sendCheckpoint(): void {
  feed?.send("TimelinePresentation", {
    overlay: "nametag",
    sessionNum: Number(liveTelemetry.SessionNum),
    sessionTime: Number(liveTelemetry.SessionTime),
    state: motion.capture(currentCarIdx),
  });
}

function reset(): void {
  cancelCameraSettle();
  cancelInvalidCameraTimer();
  liveTelemetry = {};
  liveSessionInfo = null;
  livePositions = null;
  manual = null;
  pendingRegionCarIdx = null;
  // Their end may have been lost with the connection. If they go on, the next frame says so.
  endHighlights();
  if (isSnapshotActive) return;
  telemetry = {};
  positions.clear();
  dropCard();
}

// ---- Whose card, and when ----

/** The only way in which a car gets the card. `force`: at once, whatever the camera and the switch say. */
function updateNameTag(carIdx: number, { force = false, playbackFrame = false } = {}): void {
  if (isSnapshotActive && !force && !playbackFrame) return;
  if (!isCar(carIdx)) {
    cancelCameraSettle();
    scheduleInvalidCameraClear();
    return;
  }
  cancelInvalidCameraTimer();
  if (!isEnabled && !force) return;
  if (force) cancelCameraSettle();
  else if (!playbackFrame) {
    if (!hasCameraSettled(carIdx)) return;
    if (motion.isSuspended) {
      pendingRegionCarIdx = carIdx;
      return;
    }
  }

  const driver = drivers.get(carIdx);
  if (!driver) {
    if (!carsWithoutDriver.has(carIdx)) console.info("[nametag] Driver not found for carIdx", carIdx);
    carsWithoutDriver.add(carIdx);
    return;
  }
  if (hidesSpectator(driver, showSpectators)) {
    dropCard();
    return;
  }
  const signature = driverSignature(driver);
  if (!force && carIdx === currentCarIdx && signature === currentDriverSignature) {
    const position = positionOf(carIdx);
    if (position) writePosition(mainCard, position);
    return;
  }
  currentCarIdx = carIdx;
  currentDriverSignature = signature;
  populateTag(driverTagData(driver, positionOf(carIdx)), mainCard);
  if (playbackFrame) return;
  motion.showTag();
  motion.scheduleShowTimer(showDurationMs);
}

function isCar(carIdx: unknown): carIdx is number {
  return typeof carIdx === "number" && carIdx >= 0;
}

/** A car that has the card already needs no new wait. */
function hasCameraSettled(carIdx: number): boolean {
  const now = performance.now();
  if (carIdx !== observedCameraIdx) {
    cancelCameraSettle();
    observedCameraIdx = carIdx;
    cameraChangedAt = now;
    pendingRegionCarIdx = null;
    if (currentCarIdx !== carIdx) dropCard();
  }
  const remainingMs = CAMERA_SETTLE_MS - (now - cameraChangedAt);
  if (carIdx === currentCarIdx || remainingMs <= 0) return true;
  settleTimer ??= setTimeout(() => {
    settleTimer = undefined;
    updateNameTag(carIdx);
  }, remainingMs);
  return false;
}

function cancelCameraSettle(): void {
  clearTimeout(settleTimer);
  settleTimer = undefined;
  observedCameraIdx = null;
}

function scheduleInvalidCameraClear(): void {
  if (manual?.isShown) return;
  invalidCameraTimer ??= setTimeout(() => {
    invalidCameraTimer = undefined;
    if (manual?.isShown || motion.isSuspended) return;
    pendingRegionCarIdx = null;
    dropCard();
  }, INVALID_CAMERA_GRACE_MS);
}

function cancelInvalidCameraTimer(): void {
  clearTimeout(invalidCameraTimer);
  invalidCameraTimer = undefined;
}

function dropCard(): void {
  motion.hideTag();
  forgetCard();
}

function forgetCard(): void {
  currentCarIdx = NO_CAR;
  currentDriverSignature = "";
}

function driverTagData(driver: NameTagDriver, position: number | undefined): NameTagData {
  return {
    pos: position ?? NO_POSITION,
    firstName: driver.firstName,
    surname: driver.surname,
    country: driver.isPaceCar ? "" : driver.flairName || DEFAULT_FLAIR,
    carNumber: driver.carNumber,
    primaryColor: readableDriverColor(driver.colors, CARD_BACKGROUND),
  };
}

/** The simulator counts places from 1; 0 means none. */
function positionOf(carIdx: number): number | undefined {
  const ofCamera = isSnapshotActive && carIdx === telemetry.CamCarIdx ? telemetry._camCarPosition : undefined;
  return ofCamera || positions.get(carIdx) || telemetry.CarIdxPosition?.[carIdx] || undefined;
}

/** The flags have arrived. */
function refillTag(): void {
  const driver = drivers.get(currentCarIdx);
  if (driver) populateTag(driverTagData(driver, positionOf(currentCarIdx)), mainCard);
}

function reportOverlayActivity(isActive: boolean): void {
  if (!feed || isActive === reportedActivity) return;
  reportedActivity = isActive;
  feed.setOverlayActive(isActive);
}

// ---- Called up by the operator ----

function requestManualNameTag({ carIdx, durationMs }: HostMessages["NametagRequest"]): void {
  const asked = Number(durationMs ?? Number.NaN);
  const stayMs = Number.isFinite(asked) ? Math.min(Math.max(0, asked), showDurationMs) : showDurationMs;
  manual = { endsAt: performance.now() + stayMs, carIdx: isCar(carIdx) ? carIdx : null, isShown: false };
  if (!tryShowManualNameTag() && stayMs === 0) motion.hideTag();
}

/** Tried again with every message until its driver is known, or its time is over. */
function tryShowManualNameTag(): boolean {
  if (!manual) return false;
  const remainingMs = manual.endsAt - performance.now();
  if (remainingMs <= 0) {
    manual = null;
    return false;
  }
  if (manual.isShown) return true;
  const cameras = [livePositions?.meta?.camCarIdx, telemetry.CamCarIdx, liveTelemetry.CamCarIdx];
  const carIdx = [manual.carIdx, currentCarIdx, ...cameras].find((each) => isCar(each) && drivers.has(each));
  const driver = isCar(carIdx) ? drivers.get(carIdx) : undefined;
  if (!driver || driver.isPaceCar || hidesSpectator(driver, showSpectators)) return false;
  manual.carIdx = carIdx!;
  manual.isShown = true;
  updateNameTag(carIdx!, { force: true });
  motion.scheduleShowTimer(remainingMs);
  return true;
}

// ---- Settings and region ----

function applyConfig(settings: Partial<HostMessages["NametagConfig"]>): void {
  if (settings.enabled != null) switchTag(Boolean(settings.enabled));
  if (settings.showSpectators != null) {
    showSpectators = Boolean(settings.showSpectators);
    if (hidesSpectator(drivers.get(currentCarIdx), showSpectators)) dropCard();
  }
  const seconds = Number(settings.showDuration ?? Number.NaN);
  if (Number.isFinite(seconds)) showDurationMs = Math.max(1000, seconds * 1000);
  const opacity = isGameTarget ? settings.opacity : settings.obsOpacity;
  if (opacity != null) wrap.style.opacity = String(Number(opacity) / 100);
}

function switchTag(isOn: boolean): void {
  const wasOn = isEnabled;
  isEnabled = isOn;
  document.documentElement.style.visibility = isOn ? "" : "hidden";
  if (!isOn && !manual) {
    cancelCameraSettle();
    cancelInvalidCameraTimer();
    motion.hideTag();
  }
  if (!isOn || wasOn) return;
  forgetCard();
  if (isCar(telemetry.CamCarIdx)) updateNameTag(telemetry.CamCarIdx);
  tryShowManualNameTag();
}

function setRegionPresentationPaused(isPaused: boolean): void {
  if (isPaused === motion.isSuspended) return;
  const pausedMs = motion.setRegionPresentationPaused(isPaused);
  if (isPaused) return;
  if (manual) manual.endsAt += pausedMs;
  if (motion.phase === "hidden") showPendingCar();
  else if (!isSnapshotActive && motion.leftMs < SHORTEST_RETURN_MS) motion.finishHide();
}

function showPendingCar(): void {
  const carIdx = pendingRegionCarIdx;
  if (carIdx === null || motion.isSuspended) return;
  pendingRegionCarIdx = null;
  if (carIdx !== currentCarIdx) updateNameTag(carIdx);
}

// ---- Replay ----

function followPlayback(): void {
  const wasActive = isSnapshotActive;
  isSnapshotActive = isPlaybackEnabled || isHighlightPlayback;
  if (isSnapshotActive === wasActive) return;
  replayCamera = NO_REPLAY_CAMERA;
  cancelInvalidCameraTimer();
  cancelCameraSettle();
  if (!isSnapshotActive) resumeLiveNameTag();
  else if (!manual) motion.hideTag();
}

function endHighlights(): void {
  isHighlightPlayback = false;
  clearPairTags();
  followPlayback();
}

function resumeLiveNameTag(): void {
  if (!manual) dropCard();
  telemetry = liveTelemetry;
  if (liveSessionInfo) applySessionInfo(liveSessionInfo);
  applyPositions(livePositions?.positions);
  const camera = livePositions?.meta?.camCarIdx ?? telemetry.CamCarIdx;
  if (isCar(camera)) updateNameTag(camera);
}

function applyReplayedFrame(frame: HighlightSnapshot): void {
  if (frame._playbackTargets && !frame._playbackTargets["nametag"]) return;
  if (!frame._playbackTargets) isHighlightPlayback = true;
  followPlayback();
  if (!isSnapshotActive) return;
  telemetry = frame;
  if (manual && manual.endsAt > performance.now()) {
    tryShowManualNameTag();
    return;
  }
  manual = null;

  replayCamera = followReplayCamera(replayCamera, frame);
  if (replayCamera.hasJumped) forgetCard();
  const clip = frame._playbackTargets ? null : frame._highlightClip;
  const cars = highlightPairCars(clip);
  const isPair = cars !== null && updatePairTags(cars, clip?.positions);
  if (!isPair) {
    clearPairTags();
    if (isCar(frame.CamCarIdx)) updateNameTag(frame.CamCarIdx, { playbackFrame: true });
  }
  const asked = replayedPresentation(frame, replayCamera, {
    settleMs: CAMERA_SETTLE_MS,
    showMs: showDurationMs,
  });
  // Without a driver of its own the card still holds the last one's name.
  const isItsCard = isPair || (isCar(frame.CamCarIdx) && frame.CamCarIdx === currentCarIdx);
  const presentation = isEnabled && isItsCard ? asked : normalizeNameTagPresentation({})!;
  motion.restorePlaybackVisual(presentation, frame._playbackClock, replayedMoment(frame));
}

/** An overtake's two drivers side by side; false when one of them is not known. */
function updatePairTags(cars: [number, number], places: ReplayedClip["positions"]): boolean {
  const pair = cars.map((carIdx) => {
    const driver = drivers.get(carIdx);
    return driver && { carIdx, driver, position: places?.[carIdx] || positionOf(carIdx) };
  });
  const [first, second] = pair;
  if (!first || !second) return false;
  const signature = [first, second]
    .map(({ carIdx, driver }) => `${carIdx}|${driverSignature(driver)}`)
    .join("#");
  if (signature === pairSignature) {
    writePosition(mainCard, first.position ?? NO_POSITION);
    writePosition(pairCard, second.position ?? NO_POSITION);
    return true;
  }
  pairSignature = signature;
  showPairCard();
  populateTag(driverTagData(first.driver, first.position), mainCard);
  populateTag(driverTagData(second.driver, second.position), pairCard);
  currentCarIdx = first.carIdx;
  currentDriverSignature = `pair ${signature}`;
  return true;
}

function clearPairTags(): void {
  if (!pairSignature) return;
  pairSignature = "";
  hidePairCard();
  forgetCard();
}
