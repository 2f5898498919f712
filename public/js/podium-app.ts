// The podium in the full-screen region. The ceremony itself plays in a frame, which is there only for as long as it takes; this
// page passes on what the host says, and shows the frame once its picture is there.

import type { PodiumShow } from "../../contract/feed";
import type { PlayerMessage, StateMessage } from "../podium/messages";
import type { RegionVisibility } from "./page/graphic";
import { connectWS } from "./ws-client";

const PLAYER = "/podium/player.html";
const LEAVE_MS = 450;

const stage = document.querySelector<HTMLElement>("#podiumOverlay")!;
let frame: HTMLIFrameElement | null = null;
let payload: PodiumShow | null = null;
/** When `payload` came. */
let anchor = 0;
let outputEnabled = false;
let visible = false;
let suspended = false;
let childReady = false;
let prepared = false;
let frameCreatedAt = 0;
let frameLoadMs: number | null = null;
let preparedTiming: Record<string, number> | null = null;

const control = connectWS({
  client: "podium",
  onEvent(...event) {
    const [kind, message] = event;
    if (kind === "RegionState") {
      outputEnabled = message.enabled["podium"] !== false;
      visible = message.regions.fullscreen?.visible?.includes("podium") === true;
      render();
    } else if (kind === "PodiumShow") show(message);
    else if (kind === "PodiumConfig" && message.visible === false) stop();
    else if (kind === "Disconnected" || kind === "SessionRestart") stop();
  },
});

addEventListener("tarvel:region-visibility", (event) => {
  const { detail } = event as CustomEvent<RegionVisibility>;
  suspended = detail.suspended === true;
  visible = detail.visible === true;
  render();
});
addEventListener("message", ({ origin, source, data }: MessageEvent<PlayerMessage | null>) => {
  if (origin !== location.origin || !frame || source !== frame.contentWindow) return;
  if (data?.type === "podium-child-ready") {
    childReady = true;
    frameLoadMs = Math.round(performance.now() - frameCreatedAt);
    send();
  } else if (data?.type === "podium-ready" && data.eventId === payload?.eventId) {
    takeReport(data.error ?? null, data.timing);
  }
});
addEventListener("pagehide", () => {
  stop();
  control.close();
});

function show(next: PodiumShow): void {
  if (!next.active) {
    leave();
    return;
  }
  const wasPreload = payload?.eventId === next.eventId && payload.preload;
  if (payload?.eventId !== next.eventId) stop();
  payload = next;
  anchor = performance.now();
  render();
  if (wasPreload && !next.preload && prepared) report(null);
}

/** Called off in the middle, it fades with its sound. Its region keeps the place for so long. */
function leave(): void {
  const ceremony = payload;
  if (!ceremony || !stage.classList.contains("is-ready")) {
    stop();
    return;
  }
  payload = { ...ceremony, muted: true };
  send();
  stage.animate({ opacity: [1, 0] }, LEAVE_MS).onfinish = () => {
    if (payload?.eventId === ceremony.eventId) stop();
  };
}

function render(): void {
  if (!outputEnabled || !payload?.visible) {
    releaseFrame();
    return;
  }
  stage.hidden = false;
  stage.classList.toggle("is-ready", prepared && payload.ready === true && visible && !suspended);
  if (!frame) {
    frame = document.createElement("iframe");
    frame.title = "Podium";
    frame.allow = "autoplay";
    frame.src = PLAYER;
    frameCreatedAt = performance.now();
    frameLoadMs = null;
    stage.append(frame);
  }
  send();
}

function send(): void {
  if (!frame?.contentWindow || !childReady) return;
  const message: StateMessage = {
    type: "podium-state",
    state: current(),
    suspended: suspended || !visible,
    audio: true,
  };
  frame.contentWindow.postMessage(message, location.origin);
}

/** The ceremony as it stands at this moment. */
function current(): PodiumShow | null {
  if (!payload) return null;
  const running = payload.ready && !payload.paused ? performance.now() - anchor : 0;
  return { ...payload, elapsedMs: payload.elapsedMs + running };
}

function takeReport(error: string | null, timing: Record<string, number>): void {
  prepared = error === null;
  preparedTiming = { ...timing, ...(frameLoadMs !== null && { frameLoadMs }) };
  report(error);
  if (error !== null) {
    console.warn("[podium] The ceremony can't be shown:", error);
    stop();
  } else render();
}

function report(error: string | null): void {
  if (payload)
    control.send("PodiumPrepared", { eventId: payload.eventId, error, timing: preparedTiming ?? {} });
}

/** The ceremony stays known: once the podium is switched on again, a new frame joins it. */
function releaseFrame(): void {
  frame?.remove();
  frame = null;
  childReady = prepared = false;
  stage.classList.remove("is-ready");
  stage.hidden = true;
}

function stop(): void {
  releaseFrame();
  payload = null;
}

declare global {
  var __podiumState: () => object;
}

/** For whoever looks at the page in a browser. */
globalThis.__podiumState = () => ({
  active: payload !== null,
  hasFrame: frame !== null,
  childReady,
  prepared,
  suspended,
  outputEnabled,
  visible,
});
