// The Director Cut page: asks the host four times a second what is on air, shows it, and hands on what the operator presses.

import type { HostAnswer } from "../../../contract/bridge";
import { DIRECTOR_SPEEDS, type DirectorRequest, type DirectorSnapshot } from "../../../contract/director";
import { handColoursTo } from "../../../public/js/common/look";
import { setText } from "../../../public/js/common/write";
import { accepted, hostText, type StateText } from "../answers";
import { onRedraw, panel } from "../configuration";
import { element } from "../dom";
import { api } from "../host";
import { i18n } from "../i18n";
import { $, keepFocus } from "../page";
import { createAutoPanel } from "./auto-view";
import { type CameraMix, setCameraShare } from "./camera-mix";
import { chooseCamera, chooseCar, identityOf, NOTHING_KNOWN } from "./console-core";
import { airOf, createConsoleState, hasSnapshot, type View } from "./console-state";
import { createDesk } from "./desk-view";
import { createMapPanel } from "./map-view";
import { createMixList } from "./mix-view";
import { createMomentList } from "./moments-view";
import { createStandings } from "./standings-view";

const POLL_MS = 250;
const HIDDEN_POLL_MS = 1200;

const state = createConsoleState();
let views: View[] = [];
let opened: Promise<void> | undefined;
let isPolling = false;
let nextPoll: ReturnType<typeof setTimeout> | undefined;
/** Mixes that are on their way to the host. */
let storing = 0;
let hasMissedSettings = false;

export const DirectorCutConsole = Object.freeze({
  /** Runs each time the page is shown. */
  async init(): Promise<void> {
    opened ??= i18n.ready.then(open);
    await opened;
    poll();
  },
});

const page = () => $("#pageDirectorCut")!;
const isVisible = () => page().classList.contains("visible");

function open(): void {
  const mixList = createMixList({
    show(mix) {
      state.mix = mix;
      draw();
    },
    store: storeMix,
    storeShare(camera, share) {
      // Another panel may have chosen other cameras meanwhile, and keeps them.
      const newest = hasMissedSettings && storing === 0 ? panel.config?.director.cameraMix : undefined;
      storeMix(setCameraShare(newest ?? state.mix, camera, share));
    },
  });
  const auto = createAutoPanel({ toggle: toggleDirector, setPlayback }, mixList);
  const map = createMapPanel({ onSelect: selectCar, isVisible });
  const standings = createStandings(selectCar);
  const desk = createDesk({
    selectCar,
    cut(camera) {
      if (camera) state.camera = camera;
      command({ action: "cut" });
    },
    setSpeed(speed) {
      state.speed = speed;
      command({ action: "speed" });
    },
    command: (action, details) => command({ action, ...details }),
  });
  const moments = createMomentList({
    show: ({ id, sourceIdentity }, cameraGroupName) =>
      command({ action: "event", eventId: id, sourceIdentity, cameraGroupName }),
    filter(change) {
      Object.assign(state.moments, change);
      draw();
    },
  });
  const heading = createHeading();
  views = [auto, heading, map, standings, desk, moments];
  const monitors = element("div", { className: "dc-monitors" }, [map.element, standings.element]);
  const first = element("div", { className: "dc-first" }, [auto.element, heading.element, monitors]);
  page().replaceChildren(element("div", { className: "dc-view" }, [first, moments.element]), desk.element);
  handColoursTo(page());
  i18n.apply(page());
  i18n.onChange(draw);
  onRedraw(followSettings);
  followSettings();
}

function createHeading(): View {
  const track = element("h2", { className: "dc-track" });
  const connection = element("span", { className: "dc-connection" });
  return {
    element: element("header", { className: "dc-heading" }, [track, connection]),
    draw({ snapshot: { trackName, connected } }) {
      setText(track, trackName || i18n.t("director.waitingForSession"));
      setText(connection, i18n.t(connected ? "director.connected" : "director.disconnected"));
      connection.classList.toggle("connected", connected);
    },
  };
}

function draw(): void {
  page().dataset["air"] = airOf(state);
  page().dataset["locked"] = String(state.snapshot.locked);
  keepFocus(() => {
    for (const view of views) view.draw(state);
  });
}

// ---- What the host tells

async function poll(): Promise<void> {
  clearTimeout(nextPoll);
  if (isPolling) return;
  isPolling = true;
  if (isVisible()) {
    try {
      take(await accepted(api.directorConsole()));
    } catch (error) {
      complain(error, state.isLost);
      state.isLost = true;
      draw();
    }
  }
  isPolling = false;
  nextPoll = setTimeout(poll, isVisible() ? POLL_MS : HIDDEN_POLL_MS);
}

function take(answer: DirectorSnapshot): void {
  const snapshot = { ...NOTHING_KNOWN, ...answer };
  const isAnother = identityOf(snapshot) !== identityOf(state.snapshot);
  if (isAnother || state.isLost) say(null);
  state.isLost = false;
  if (isAnother) {
    state.carIdx = null;
    state.camera = "";
    state.moments.page = 1;
    state.momentCameras.clear();
  }
  const { speed } = snapshot.replay;
  if (!state.isBusy && DIRECTOR_SPEEDS.includes(speed)) state.speed = speed;
  state.carIdx = chooseCar(state.carIdx, snapshot);
  state.camera = chooseCamera(state.camera, snapshot);
  state.snapshot = snapshot;
  if (hasMissedSettings) followSettings();
  draw();
}

/** Whatever another panel changes shows here too, but a slider is never pulled out of the operator's hand. */
function followSettings(): void {
  const director = panel.config?.director;
  if (!director) return;
  state.playback = director.playback;
  hasMissedSettings = storing > 0 || $("#pageDirectorCut .slider:active") !== null;
  if (!hasMissedSettings) state.mix = director.cameraMix;
  draw();
}

// ---- What the operator asks for

function selectCar(carIdx: number): void {
  state.carIdx = carIdx;
  draw();
}

function command(request: Partial<DirectorRequest>): void {
  if (!hasSnapshot(state)) return;
  const { sessionKey, sourceIdentity } = state.snapshot;
  const { carIdx, camera, speed } = state;
  const whole = { sessionKey, sourceIdentity, carIdx, cameraGroupName: camera, speed, ...request };
  ask(api.directorCommand, whole as DirectorRequest, () => ({ key: "director.message.confirmed" }));
}

function toggleDirector(): void {
  askDirector(!state.snapshot.auto.active);
}

function setPlayback(on: boolean): void {
  state.playback = on;
  accepted(api.setDirectorPlayback(on)).catch(complain);
  if (state.snapshot.auto.active) askDirector(true);
}

function askDirector(enabled: boolean): void {
  ask(api.directorAuto, { enabled, playback: state.playback }, ({ auto }) =>
    auto?.error ? { message: auto.error } : null,
  );
}

/** One request at a time: until it is answered, another press would tell of a picture that is gone. */
async function ask<Request, Extra>(
  operation: (request: Request) => Promise<HostAnswer<Extra>>,
  request: Request,
  outcome: (answer: Extra) => StateText,
): Promise<void> {
  if (state.isBusy) return;
  state.isBusy = true;
  say({ key: "director.message.waiting" });
  draw();
  try {
    say(outcome(await accepted(operation(request))));
  } catch (error) {
    complain(error);
  }
  state.isBusy = false;
  poll();
}

async function storeMix(mix: CameraMix): Promise<void> {
  state.mix = mix;
  storing += 1;
  draw();
  await accepted(api.setDirectorCameraMix({ ...mix })).catch(complain);
  storing -= 1;
  draw();
}

function say(text: StateText, isError = false): void {
  state.message = { text, isError };
}

function complain(error: unknown, isKnown?: boolean): void {
  const text = hostText(error);
  if (!text && isKnown !== true) console.error("[director-cut] The host did not do it:", error);
  say(text ?? { key: "common.unknownError" }, true);
}
