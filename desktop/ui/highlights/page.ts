// Keeps the Highlights page in step with the host and the player, and hands the operator's clicks to them.

import type { ClipList, HighlightClip, HighlightMode } from "../../../contract/highlights";
import { panel } from "../configuration";
import { element } from "../dom";
import { api } from "../host";
import { i18n, t } from "../i18n";
import { keepFocus } from "../page";
import { drawClipTable } from "./clip-table";
import { createWorkerClock } from "./clock";
import { ACTION_CONTROLS, control } from "./markup";
import { accepted, createHighlightPlayer, hostText, type PlayerParts } from "./player";
import { isFlashMode, listDrivers } from "./player-core";
import { createPlayerState, forgetSequence, isOnAir, takeClips } from "./player-state";
import { showNowPlaying, showPhase, showProgress, showTimeline } from "./player-view";
import { createHighlightSync, type HostError } from "./replay-sync";
import { scanSpeed, showScanFeedback, showStatus } from "./status-view";
import { speedText } from "./texts";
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
    showPhase: () => showPhase(state),
    showBusy: drawControls,
    showClip(clip) {
      nowPlaying = clip;
      showNowPlaying(clip);
    },
    showTimeline: () => showTimeline(state),
    showProgress: () => showProgress(state),
  },
};
const player = createHighlightPlayer(parts);
const transport = createTransport(player, parts);

let isOpened = false;
let nowPlaying: HighlightClip | undefined;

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
  fillDriverFilter();
  showTable();
  showStatus(state, player.isBusy);
  showPhase(state);
  showTimeline(state);
  showNowPlaying(nowPlaying);
}

// What the operator asks for

function bindReels(): void {
  onClick("hlBtnReset", async () => {
    // The player goes with its clips, and no button would be left that brings the live picture back.
    await (isOnAir(state) ? player.finish() : player.stop());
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
    showScanFeedback(state, player.isBusy);
    try {
      await player.stop();
      await accepted(api.highlightsScanReplay(scanSpeed()));
      state.scanning = true;
    } catch (error) {
      state.scanRequestError = (error as HostError).uiMessage ?? {};
      throw error;
    } finally {
      state.scanPreparing = false;
      showScanFeedback(state, player.isBusy);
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

/** Until the player says something itself. */
function showState(text: typeof state.stateText): void {
  state.stateText = text;
  showPhase(state);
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
  showStatus(state, player.isBusy);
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
  showTimeline(state);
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
  keepFocus(() => {
    for (const id of ACTION_CONTROLS) {
      const isDisabled = player.isBusy || (state.scanning && id !== "hlBtnReset");
      control<HTMLButtonElement>(id).disabled = isDisabled;
    }
  });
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

function onClick(id: string, action: () => unknown): void {
  control(id).addEventListener("click", () => player.run(action));
}
