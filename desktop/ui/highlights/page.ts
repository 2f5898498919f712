// Keeps the Highlights page in step with the host and the player, and hands the operator's clicks to them.

import type { ClipList, HighlightClip, HighlightMode } from "../../../contract/highlights";
import { writeRunningDigits } from "../../../public/js/running-digits";
import { panel, serverText } from "../configuration";
import { element } from "../dom";
import { api } from "../host";
import { i18n, t } from "../i18n";
import { $ } from "../page";
import { drawClipTable } from "./clip-table";
import { createWorkerClock } from "./clock";
import { ACTION_CONTROLS } from "./markup";
import { accepted, createHighlightPlayer, hostText, type PlayerParts } from "./player";
import { isFlashMode, listDrivers } from "./player-core";
import {
  createPlayerState,
  forgetSequence,
  lengthOf,
  type PlayerPhase,
  shownQueue,
  takeClips,
} from "./player-state";
import { createHighlightSync, type HostError } from "./replay-sync";
import { clockText, countText, speedText, stateText } from "./texts";
import { createTransport } from "./transport";

const STATUS_MS = 2000;

const state = createPlayerState();
const clock = createWorkerClock();
export const HighlightSync = createHighlightSync(api, clock);

const parts: PlayerParts = {
  state,
  host: api,
  replay: HighlightSync,
  clock,
  speed: () => Number(control<HTMLSelectElement>("hlSpeedSelect").value) || 1,
  announcesLaps: () => panel.config?.highlights?.enabled !== false,
  view: {
    showPhase,
    showBusy: drawControls,
    showClip(clip) {
      nowPlaying = clip;
      showNowPlaying();
    },
    showTimeline,
    showProgress,
  },
};
const player = createHighlightPlayer(parts);
const transport = createTransport(player, parts);

let isOpened = false;
let nowPlaying: HighlightClip | undefined;
/** Had the focus when it was last disabled. */
let pressed: HTMLButtonElement | undefined;

/** Runs each time the page is shown. */
export function showHighlights(): void {
  if (isOpened) return;
  isOpened = true;
  bindReels();
  bindPlayer();
  bindFilters();
  clock.every(STATUS_MS, readStatus);
  readStatus();
  readCameraGroups();
}

export function drawHighlightsTexts(): void {
  for (const list of ["hlScanSpeed", "hlSpeedSelect"]) {
    for (const option of control<HTMLSelectElement>(list).options) option.text = speedText(option.value);
  }
  showCounts();
  fillDriverFilter();
  showTable();
  showStatus();
  showPhase();
  showTimeline();
  showNowPlaying();
}

// What the operator asks for

function bindReels(): void {
  onClick("hlBtnReset", async () => {
    await player.stop();
    await accepted(api.highlightsReset());
    forgetSequence(state);
    Object.assign(state, { revision: -1, scanning: false, scanRequestError: null });
    showClips([]);
    player.setPhase("idle");
    await readStatus();
  });
  onClick("hlBtnScan", async () => {
    state.scanRequestError = null;
    if (state.lastStatus) delete state.lastStatus.scanError;
    state.scanPreparing = true;
    showScanFeedback();
    try {
      await player.stop();
      await accepted(api.highlightsScanReplay(scanSpeed()));
      state.scanning = true;
    } catch (error) {
      state.scanRequestError = (error as HostError).uiMessage ?? {};
      throw error;
    } finally {
      state.scanPreparing = false;
      showScanFeedback();
    }
    await readStatus();
  });
  for (const [id, mode] of [
    ["hlBtnForceGenerate", "extended"],
    ["hlBtnGenerateMiniclip", "miniclip"],
    ["hlBtnGenerateDynamic", "dynamic"],
  ] as const) {
    onClick(id, () => build(mode));
  }
  // A scan locks the player, but not its own end.
  control("hlBtnCancelScan").addEventListener("click", async () => {
    const answer = await api.highlightsCancelScan().catch(() => null);
    if (answer?.ok) state.scanning = false;
    drawControls();
    readStatus();
  });
}

async function build(mode: HighlightMode): Promise<void> {
  if (state.miniActive || state.phase === "playing" || state.phase === "paused") await player.stop();
  await accepted(api.highlightsGenerate(mode));
  forgetSequence(state);
  state.mode = mode;
  state.autoPlay = false;
  if (isFlashMode(mode)) control<HTMLSelectElement>("hlSpeedSelect").value = "1";
  player.setPhase("idle");
  await readClips();
  await readStatus();
}

function bindPlayer(): void {
  onClick("hlBtnPlayPause", transport.playOrPause);
  onClick("hlBtnPrev", () => transport.jump(-1));
  onClick("hlBtnNext", () => transport.jump(1));
  onClick("hlBtnRestart", transport.restart);
  onClick("hlBtnRew", () => transport.seekBy(-5));
  onClick("hlBtnFwd", () => transport.seekBy(5));
  control("hlSpeedSelect").addEventListener("change", () => player.run(transport.changeSpeed));
  const timeline = control("hlTimeline");
  timeline.addEventListener("click", ({ clientX }) => {
    const { left, width } = timeline.getBoundingClientRect();
    player.run(() => transport.seekTo((clientX - left) / width));
  });
}

function bindFilters(): void {
  for (const [id, field] of [
    ["hlTypeFilter", "typeFilter"],
    ["hlDriverFilter", "pilotFilter"],
  ] as const) {
    const list = control<HTMLSelectElement>(id);
    list.addEventListener("change", () => {
      state[field] = list.value;
      showTable();
    });
  }
}

async function include(clip: HighlightClip, box: HTMLInputElement): Promise<void> {
  const { checked } = box;
  try {
    takeNewerClips(await accepted(api.highlightsToggleClip(clip.id, checked)));
  } catch (error) {
    box.checked = !checked;
    showState(hostText(error) ?? { message: {} });
  }
}

async function changeCamera(clip: HighlightClip, list: HTMLSelectElement): Promise<void> {
  const { cameraGroup, cameraGroupNum } = clip;
  const chosen = state.cameraGroups.find(({ GroupName }) => GroupName === list.value);
  Object.assign(clip, { cameraGroup: list.value, cameraGroupNum: chosen?.GroupNum ?? null });
  try {
    takeNewerClips(await accepted(api.highlightsUpdateClipCamera(clip.id, list.value)));
  } catch (error) {
    Object.assign(clip, { cameraGroup, cameraGroupNum });
    showTable();
    const reason = (error as HostError).uiMessage ?? {};
    showState({ key: "highlights.cameraChangeFailed", params: { reason } });
  }
}

// What the host tells

async function readStatus(): Promise<void> {
  // The host ends a reel that nobody follows any more.
  if (state.miniActive) api.miniclipPresentation("alive").catch(() => {});
  const status = await api.highlightsStatus().catch(() => null);
  if (!status?.ok) return;
  state.scanning = status.status === "scanning";
  state.lastStatus = status;
  drawControls();
  showStatus();
  if (status.revision !== state.revision) await readClips();
  readCameraGroups();
}

async function readClips(): Promise<void> {
  const answer = await api.highlightsGetClips().catch(() => null);
  if (!answer?.ok || answer.revision < state.revision) return;
  state.mode = answer.mode ?? answer.clips[0]?.mode ?? "extended";
  state.revision = answer.revision;
  showClips(answer.clips);
}

/** Answers to quick clicks may come in any order, and an older list must not come back. */
function takeNewerClips({ clips, revision }: ClipList): void {
  if (revision < state.revision) return;
  state.revision = revision;
  showClips(clips);
}

async function readCameraGroups(): Promise<void> {
  const answer = await api.cameraGetGroups(state.mode).catch(() => null);
  if (!answer?.ok) return;
  const groups = answer.groups.filter(({ GroupNum, GroupName }) => Number.isFinite(GroupNum) && GroupName);
  if (JSON.stringify(groups) === JSON.stringify(state.cameraGroups)) return;
  state.cameraGroups = groups;
  numberCameras(state.clips);
  showTable();
}

/** The simulator numbers its cameras anew for each circuit. */
function numberCameras(clips: HighlightClip[]): void {
  for (const clip of clips) {
    const name = clip.cameraGroup.toLowerCase();
    const group = state.cameraGroups.find(({ GroupName }) => GroupName.toLowerCase() === name);
    if (group) clip.cameraGroupNum = group.GroupNum;
  }
}

// What the page shows

function showClips(clips: HighlightClip[]): void {
  numberCameras(clips);
  takeClips(state, clips);
  fillDriverFilter();
  showTable();
  showTimeline();
  const hasClips = clips.length > 0;
  control("hlEmptyState").hidden = hasClips;
  control("hlPlayerCard").hidden = !hasClips;
  control("hlTableCard").hidden = !hasClips;
}

function showTable(): void {
  drawClipTable(state, {
    play: (clip) => player.run(() => transport.playSingle(clip)),
    include,
    changeCamera,
  });
}

/** An action of the player disables the controls of all others; a scan does so for as long as it runs. */
function drawControls(): void {
  for (const id of ACTION_CONTROLS) {
    const button = control<HTMLButtonElement>(id);
    const isDisabled = player.isBusy || (state.scanning && id !== "hlBtnReset");
    if (isDisabled && button === document.activeElement) pressed = button;
    button.disabled = isDisabled;
  }
  if (!pressed || pressed.disabled) return;
  // The browser takes the focus from what is disabled, and whoever works by keyboard would have to find the way back.
  if (document.activeElement === document.body) pressed.focus({ preventScroll: true });
  pressed = undefined;
}

function showStatus(): void {
  showScanFeedback();
  showCounts();
  const status = state.lastStatus;
  if (!status) return;
  const isKnown = ["idle", "active", "scanning", "ready"].includes(status.status);
  const shown = isKnown ? status.status : "idle";
  control("hlStatusDot").className = `hl-status-dot ${shown}`;
  control("hlStatusLabel").textContent = statusText();
  control("hlDuration").textContent = clockText(status.totalSeconds);
  const described = shown === "idle" && status.clipCount > 0 ? "ready" : shown;
  control("hlSectionDesc").textContent = t(`highlights.desc.${described}`);
  const canBuild = status.buildCount > 0 || state.scanning;
  for (const id of ["hlBtnForceGenerate", "hlBtnGenerateMiniclip", "hlBtnGenerateDynamic"]) {
    control(id).hidden = !canBuild;
  }
  control("hlBtnCancelScan").hidden = !state.scanning;
}

function statusText(): string {
  const { status, clipCount, playable, reason, scanPhase } = state.lastStatus!;
  if (clipCount > 0 && playable === false) return serverText(reason);
  if (status !== "scanning")
    return t(`highlights.status.${status}`, null, { fallbackKey: "highlights.status.idle" });
  if (scanPhase?.startsWith("locating")) return t("highlights.scan.preparing");
  return t("highlights.status.scanning", { speed: i18n.formatNumber(scanSpeed()) });
}

const scanSpeed = () => Math.floor(Number(control<HTMLSelectElement>("hlScanSpeed").value)) || 16;

function showCounts(): void {
  const { eventCount = 0, clipCount = 0 } = state.lastStatus ?? {};
  control("hlEventCount").textContent = countText("highlights.count.events", eventCount);
  control("hlClipCount").textContent = countText("highlights.count.clips", clipCount);
}

const SCAN_TEXTS: Record<string, string> = {
  "locating-end": "highlights.scan.locatingEnd",
  "locating-start": "highlights.scan.locatingStart",
};

function showScanFeedback(): void {
  const line = control("hlScanFeedback");
  const reason = state.lastStatus?.scanError ?? state.scanRequestError;
  line.classList.toggle("error", Boolean(reason));
  const text = reason
    ? t("highlights.scan.failed", { reason: serverText(reason) })
    : state.scanning
      ? t(SCAN_TEXTS[state.lastStatus?.scanPhase ?? ""] ?? "highlights.scan.scanning")
      : state.scanPreparing && t("highlights.scan.preparing");
  if (text) line.textContent = text;
  // During another action the last word stays.
  if (text || !player.isBusy) line.hidden = !text;
}

function fillDriverFilter(): void {
  const list = control<HTMLSelectElement>("hlDriverFilter");
  const drivers = listDrivers(state.clips, { locale: i18n.locale(), translate: t });
  list.replaceChildren(
    element("option", { value: "all", text: t("highlights.filter.allDrivers") }),
    ...drivers.map(({ key, label }) => element("option", { value: key, text: label })),
  );
  if (!drivers.some(({ key }) => key === state.pilotFilter)) state.pilotFilter = "all";
  list.value = state.pilotFilter;
}

const PHASE_TEXTS: Record<PlayerPhase, string> = {
  idle: "highlights.player.idle",
  loading: "highlights.player.loading",
  playing: "highlights.player.playing",
  paused: "highlights.player.paused",
  ended: "highlights.player.ended",
  error: "highlights.playerFailed",
};

function showPhase(): void {
  const line = control("hlPlayerState");
  line.textContent = stateText(state.stateText) || t(PHASE_TEXTS[state.phase]);
  line.classList.toggle("error", state.phase === "error");
  control("hlPlayIcon").hidden = state.phase === "playing";
  control("hlPauseIcon").hidden = state.phase !== "playing";
}

function showState(text: typeof state.stateText): void {
  state.stateText = text;
  showPhase();
}

function showNowPlaying(): void {
  if (!nowPlaying) return;
  control("hlPlayerClipLabel").textContent = serverText(nowPlaying.label) || "--";
  control("hlPlayerCamLabel").textContent = nowPlaying.cameraGroup || "--";
}

function showTimeline(): void {
  const timeline = control("hlTimeline");
  const queue = shownQueue(state);
  const total = lengthOf(queue);
  let before = 0;
  const markers = queue.map((clip) => {
    const marker = element("i", {
      className: `hl-timeline-marker type-${clip.type}`,
      title: serverText(clip.label),
    });
    marker.style.left = `${(before / total) * 100}%`;
    marker.style.width = `${Math.max(0.5, (clip.duration / total) * 100)}%`;
    before += clip.duration;
    return marker;
  });
  timeline.replaceChildren(...markers, control("hlTimelineProgress"));
  control("hlTimeTotal").textContent = clockText(total);
  if (queue.length === 0) showPosition(0, 0);
}

function showProgress(): void {
  const queue = shownQueue(state);
  if (queue.length === 0) return;
  const current = queue[state.currentIdx];
  const elapsed = current ? Math.min(state.clipElapsed, current.duration) : 0;
  showPosition(lengthOf(queue.slice(0, Math.max(0, state.currentIdx))) + elapsed, lengthOf(queue));
}

function showPosition(seconds: number, total: number): void {
  control("hlTimelineProgress").style.width = `${total > 0 ? Math.min(100, (seconds / total) * 100) : 0}%`;
  writeRunningDigits(control("hlTimeElapsed"), clockText(seconds));
}

function onClick(id: string, action: () => unknown): void {
  control(id).addEventListener("click", () => player.run(action));
}

/** The page is built before anything of this runs. */
function control<Found extends HTMLElement = HTMLElement>(id: string): Found {
  return $<Found>(`#${id}`)!;
}
