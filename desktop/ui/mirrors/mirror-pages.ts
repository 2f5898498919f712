// What the operator does on the pages of the two mirrored windows. The windows are the host's: the panel asks, and
// shows the state that the host reports.

import { type HostAnswer, MIRROR_NOTICES, type MirrorStatus, type Refusal } from "../../../contract/bridge";
import { CONFIG_FIELDS, type Configuration, type Outputs } from "../../../contract/configuration";
import type { MirrorKind } from "../../../contract/feed";
import { TARGETS, type Target } from "../../../contract/regions";
import { GENERIC_FAILURE_KEY } from "../../i18n/translator";
import { clamp } from "../../region-geometry";
import {
  applyDomainConfig,
  failureStatus,
  panel,
  redrawFromHost,
  sendWhenRested,
  statusErrorText,
} from "../configuration";
import { api } from "../host";
import { i18n, t } from "../i18n";
import { $, setI18nText } from "../page";
import { copyExternalObsValue } from "../regions/region-changes";
import { setTog } from "../toggle";
import { CHAT_COLOURS, MIRROR_SLIDERS, MIRROR_WINDOWS, type MirrorWindow } from "./mirror-markup";

type Patch = Partial<Record<string, unknown>>;
type SectionAnswer = HostAnswer<Partial<Pick<Configuration, MirrorKind>>>;

const HOST: Record<
  MirrorKind,
  {
    status(): Promise<MirrorStatus>;
    configure(patch: Patch): Promise<SectionAnswer>;
    place(x: number, y: number): Promise<HostAnswer>;
    reload(): Promise<HostAnswer>;
    enterDrag(): Promise<HostAnswer>;
    finishDrag(): Promise<HostAnswer>;
  }
> = {
  browser: {
    status: () => api.getBrowserStatus(),
    configure: (patch) => api.setBrowserConfig(patch),
    place: (x, y) => api.setBrowserPosition(x, y),
    reload: () => api.reloadBrowser(),
    enterDrag: () => api.enterBrowserDragMode(),
    finishDrag: () => api.finishBrowserDragMode(),
  },
  streamlabs: {
    status: () => api.getStreamlabsStatus(),
    configure: (patch) => api.setStreamlabsConfig(patch),
    place: (x, y) => api.setStreamlabsPosition(x, y),
    reload: () => api.reloadStreamlabs(),
    enterDrag: () => api.enterStreamlabsDragMode(),
    finishDrag: () => api.finishStreamlabsDragMode(),
  },
};

const statuses: Record<MirrorKind, MirrorStatus> = {
  browser: { state: "hidden" },
  streamlabs: { state: "hidden" },
};
const isMoving: Record<MirrorKind, boolean> = { browser: false, streamlabs: false };
/** Sent and not yet answered: a second quick press must build on the first. */
const outputsOnTheirWay: Partial<Record<MirrorKind, Outputs>> = {};

/** A notice may come while the operator types, and must not take the text away. */
export function drawMirrorPages(config: Partial<Configuration>): void {
  for (const { kind, name, source } of MIRROR_WINDOWS) {
    const stored: Patch = { ...config[kind] };
    const rules = CONFIG_FIELDS[kind];
    fill(`#${source.inputId}`, stored[source.field] ?? "");
    showOutputs(name, outputsOf(kind));
    for (const target of TARGETS) {
      for (const [field, ending] of Object.entries(MIRROR_SLIDERS[target])) {
        if (fill(`#slider${name}${ending}`, stored[field] ?? 100))
          showPercent(`#val${name}${ending}`, stored[field] ?? 100);
      }
    }
    fill(`#input${name}Width`, stored["width"] ?? rules.width.default, { evenInFocus: true });
    fill(`#input${name}Height`, stored["height"] ?? rules.height.default, { evenInFocus: true });
    fill(`#input${name}PosX`, stored["posX"] ?? rules.posX.default);
    fill(`#input${name}PosY`, stored["posY"] ?? rules.posY.default);
  }
  for (const [field, { id }] of Object.entries(CHAT_COLOURS)) {
    const colour = field as keyof typeof CHAT_COLOURS;
    fill(`#${id}`, config.streamlabs?.[colour] || CONFIG_FIELDS.streamlabs[colour].default);
  }
}

export function bindMirrorPages(): void {
  for (const mirror of MIRROR_WINDOWS) {
    api[MIRROR_NOTICES[mirror.kind]]((status) => updateStatus(mirror, status));
    bindOutputs(mirror);
    bindSource(mirror);
    bindSliders(mirror);
    bindPlace(mirror);
    const { kind, name } = mirror;
    onClick(`#btn${name}Reload`, () => ask(mirror, HOST[kind].reload()));
    onClick(`#btnCopy${name}ObsUrl`, () => copyExternalObsValue(`#btnCopy${name}ObsUrl`, `#${kind}ObsUrl`));
  }
  bindInteraction();
  bindChat();
  i18n.onChange(renderStatuses);
}

export async function refreshMirrorStatuses(): Promise<void> {
  await Promise.all(
    MIRROR_WINDOWS.map(async (mirror) => {
      const known = statuses[mirror.kind];
      const status = await HOST[mirror.kind].status().catch(() => known);
      // What was reported meanwhile is newer than this answer.
      if (statuses[mirror.kind] === known) updateStatus(mirror, status);
    }),
  );
}

function updateStatus(mirror: MirrorWindow, status?: MirrorStatus): void {
  statuses[mirror.kind] = status ?? { state: "hidden" };
  renderStatus(mirror);
}

const renderStatuses = () => MIRROR_WINDOWS.forEach(renderStatus);

const LOOKS: Partial<Record<MirrorStatus["state"], string>> = {
  ready: "ready",
  loading: "active",
  interactive: "active",
  moving: "active",
  preview: "active",
  recovering: "active",
  error: "error",
};
const TAKES_NO_INPUT: ReadonlySet<MirrorStatus["state"]> = new Set([
  "hidden",
  "loading",
  "moving",
  "recovering",
]);

function renderStatus({ kind, name }: MirrorWindow): void {
  const line = $(`#${kind}Status`);
  if (!line) return;
  const status = statuses[kind];
  const { state } = status;
  line.textContent =
    state === "error"
      ? statusErrorText(status)
      : t(`${kind}.status.${state}`, null, { fallbackKey: `${kind}.status.hidden` });
  line.className = ["browser-status", LOOKS[state]].filter(Boolean).join(" ");
  setDisabled(`#btn${name}Reload`, state === "hidden");
  if (kind !== "browser") return;
  const interact = $<HTMLButtonElement>("#btnBrowserInteractive")!;
  const isInteractive = state === "interactive";
  interact.dataset["active"] = String(isInteractive);
  setI18nText(interact, isInteractive ? "browser.finishInteraction" : "browser.interact");
  interact.disabled = TAKES_NO_INPUT.has(state);
}

/** Says in the window's status line why the host refused. */
async function ask<Answer extends HostAnswer>(
  mirror: MirrorWindow,
  request: Promise<Answer>,
  fallbackKey = GENERIC_FAILURE_KEY,
): Promise<Answer | Refusal> {
  const answer = await request.catch((failure: Error): Refusal => {
    console.warn(`[${mirror.kind}]`, failure);
    return { ok: false };
  });
  if (!answer?.ok) updateStatus(mirror, failureStatus(answer as Refusal, fallbackKey));
  return answer;
}

function outputsOf(kind: MirrorKind): Outputs {
  const { game, obs } = outputsOnTheirWay[kind] ?? panel.config?.[kind]?.outputs ?? {};
  return { game: game === true, obs: obs === true };
}

function showOutputs(name: string, outputs: Outputs): void {
  setTog($(`#toggle${name}Game`), outputs.game);
  setTog($(`#toggle${name}Obs`), outputs.obs);
}

function bindOutputs(mirror: MirrorWindow): void {
  const { kind, name } = mirror;
  const flip = async (target: Target) => {
    const outputs = outputsOf(kind);
    outputs[target] = !outputs[target];
    outputsOnTheirWay[kind] = outputs;
    const answer = await ask(mirror, HOST[kind].configure({ outputs }));
    if (outputsOnTheirWay[kind] === outputs) delete outputsOnTheirWay[kind];
    if (!answer.ok) await redrawFromHost();
  };
  onClick(`#toggle${name}Game`, () => flip("game"));
  onClick(`#toggle${name}Obs`, () => flip("obs"));
}

function bindSource(mirror: MirrorWindow): void {
  const { kind, name, source } = mirror;
  const input = $<HTMLInputElement>(`#${source.inputId}`)!;
  const load = async () => {
    setDisabled(`#${source.applyId}`, true);
    const { game, obs } = outputsOf(kind);
    // Whoever loads something wants to see it.
    const outputs = game || obs ? { game, obs } : { game: true, obs: true };
    const answer = await ask(
      mirror,
      HOST[kind].configure({ [source.field]: input.value, outputs }),
      kind === "streamlabs" ? "streamlabs.connectFailed" : undefined,
    );
    const stored = (answer as SectionAnswer).ok ? (answer as Partial<Configuration>)[kind] : undefined;
    if (stored) {
      input.value = String((stored as Patch)[source.field] ?? "");
      showOutputs(name, stored.outputs);
    }
    setDisabled(`#${source.applyId}`, false);
  };
  onClick(`#${source.applyId}`, load);
  input.addEventListener("keydown", (event) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    load();
  });
}

/** The host's notice shows what became of these; after a refusal the stored values come back. */
const store = (kind: MirrorKind, patch: Patch) => applyDomainConfig(HOST[kind].configure(patch), kind);

function bindSliders({ kind, name }: MirrorWindow): void {
  for (const target of TARGETS) {
    for (const [field, ending] of Object.entries(MIRROR_SLIDERS[target])) {
      const slider = $<HTMLInputElement>(`#slider${name}${ending}`)!;
      slider.addEventListener("input", () => {
        showPercent(`#val${name}${ending}`, slider.value);
        sendWhenRested(slider.id, 120, () => store(kind, { [field]: Number(slider.value) }));
      });
    }
  }
}

function bindPlace(mirror: MirrorWindow): void {
  const { kind, name } = mirror;
  const rules = CONFIG_FIELDS[kind];
  const input = (ending: string) => $<HTMLInputElement>(`#input${name}${ending}`)!;

  const resize = () => {
    const size = {
      width: typedSize(input("Width").value, rules.width),
      height: typedSize(input("Height").value, rules.height),
    };
    input("Width").value = String(size.width);
    input("Height").value = String(size.height);
    store(kind, size);
  };
  const move = () => {
    const [x, y] = ["PosX", "PosY"].map((ending) => Math.round(Number(input(ending).value) || 0));
    applyDomainConfig(HOST[kind].place(x!, y!), kind);
  };
  for (const ending of ["Width", "Height"]) input(ending).addEventListener("change", resize);
  for (const ending of ["PosX", "PosY"]) input(ending).addEventListener("change", move);

  const setMoving = (on: boolean) => {
    isMoving[kind] = on;
    $(`#btn${name}Drag`)!.hidden = on;
    $(`#btn${name}ApplyPos`)!.hidden = !on;
  };
  onClick(`#btn${name}Drag`, async () => {
    if (isMoving[kind]) return;
    isMoving[kind] = true;
    const answer = await ask(mirror, HOST[kind].enterDrag(), `${kind}.moveFailed`);
    setMoving(answer.ok);
  });
  onClick(`#btn${name}ApplyPos`, async () => {
    await HOST[kind].finishDrag().catch(() => {});
    setMoving(false);
    // The host has stored where the window was left.
    await redrawFromHost();
  });
}

function typedSize(typed: string, rule: { min?: number; max?: number; default: number }): number {
  return clamp(Math.round(Number(typed)) || rule.default, rule.min ?? 1, rule.max ?? Infinity);
}

function bindInteraction(): void {
  const [browser] = MIRROR_WINDOWS;
  const button = $("#btnBrowserInteractive")!;
  button.addEventListener("click", () =>
    ask(browser!, api.setBrowserInteractive(button.dataset["active"] !== "true")),
  );
}

const FEEDBACK_MS = 1500;

function bindChat(): void {
  const chat = MIRROR_WINDOWS.find(({ kind }) => kind === "streamlabs")!;
  const code = $<HTMLInputElement>(`#${chat.source.inputId}`)!;
  onClick("#btnStreamlabsReveal", () => {
    const isShown = code.type === "text";
    code.type = isShown ? "password" : "text";
    setI18nText($("#btnStreamlabsReveal"), isShown ? "streamlabs.showCode" : "streamlabs.hideCode");
  });
  for (const [field, { id }] of Object.entries(CHAT_COLOURS)) {
    const picker = $<HTMLInputElement>(`#${id}`)!;
    picker.addEventListener("input", () =>
      sendWhenRested(id, 80, () => store("streamlabs", { [field]: picker.value.toUpperCase() })),
    );
  }

  const showNow = $<HTMLButtonElement>("#btnStreamlabsShowNow")!;
  showNow.addEventListener("click", async () => {
    showNow.disabled = true;
    setI18nText(showNow, "regions.order.showing");
    const preview = async (): Promise<HostAnswer> => {
      // The code as it is typed, loaded or not.
      const answer = await api.setStreamlabsConfig({ code: code.value });
      return answer.ok ? api.showStreamlabsPreview() : answer;
    };
    const answer = await ask(chat, preview(), "streamlabs.previewFailed");
    setI18nText(showNow, answer.ok ? "regions.order.shown" : "regions.order.retry");
    if (!answer.ok) showNow.title = statusErrorText(statuses.streamlabs);
    setTimeout(() => {
      setI18nText(showNow, "regions.order.showNow");
      showNow.title = "";
      showNow.disabled = false;
    }, FEEDBACK_MS);
  });
}

const onClick = (selector: string, press: () => void) => $(selector)?.addEventListener("click", press);

function setDisabled(selector: string, isDisabled: boolean): void {
  const button = $<HTMLButtonElement>(selector);
  if (button) button.disabled = isDisabled;
}

const showPercent = (selector: string, value: unknown) => {
  const text = $(selector);
  if (text) text.textContent = `${value}%`;
};

/** False when the operator is in the field, which then keeps what it says. */
function fill(selector: string, value: unknown, { evenInFocus = false } = {}): boolean {
  const input = $<HTMLInputElement>(selector);
  if (!input || (!evenInFocus && input === document.activeElement)) return false;
  input.value = String(value);
  return true;
}
