// The kinds of control that a settings card is made of: how each is built, shows a stored value, and reports a change.

import { SESSION_MODES, type SessionMode } from "../../../contract/positions";
import { applyUI, isWaiting, panel, sendWhenRested, serverText } from "../configuration";
import { type ElementProperties, element } from "../dom";
import { chooseSound } from "../files";
import { api } from "../host";
import { t } from "../i18n";
import { showNotice } from "../notice";
import { $, i18nElement } from "../page";
import { createToggle, isTog, setTog } from "../toggle";
import {
  type ColourControl,
  type Control,
  fieldRule,
  type Label,
  type ListControl,
  type NumberControl,
  type SessionsControl,
  type SliderControl,
  type SliderUnit,
  type SoundControl,
  type SwitchControl,
  WATCHED_REST_MS,
} from "./controls";
import { type SessionFilter, sliderFactor, tm3HourText, typedNumber } from "./setting-values";

interface ControlKind<Kind extends Control> {
  build(control: Kind): Node[];
  draw(control: Kind, value: never): void;
  /** Calls `change` with the new value whenever the operator sets one. */
  wire(control: Kind, change: (value: unknown) => void): void;
}

const switches: ControlKind<SwitchControl> = {
  build: ({ id, stateId }) => [
    ...(stateId ? [element("span", { className: "toggle-state", attributes: { id: stateId } })] : []),
    createToggle(id),
  ],
  draw: ({ id }, on: boolean) => setTog(byId(id), on),
  wire({ id, waitsForHost }, change) {
    const toggle = byId(id);
    toggle.addEventListener("click", () => {
      const on = !isTog(toggle);
      if (!waitsForHost) setTog(toggle, on);
      change(on);
    });
  },
};

const numbers: ControlKind<NumberControl> = {
  build(control) {
    return [element("input", { type: "number", attributes: { id: control.id, ...limits(control) } })];
  },
  draw: ({ id, decimals }, value: number) => writeNumber(id, value, decimals),
  wire(control, change) {
    const input = byId<HTMLInputElement>(control.id);
    if (control.decimals) takeCommaAsPoint(input);
    input.addEventListener("change", () => {
      const value = typedNumber(control, input.value);
      writeNumber(control.id, value, control.decimals);
      change(value);
    });
  },
};

const lists: ControlKind<ListControl> = {
  build: ({ id, choices = [] }) => [
    element(
      "select",
      { attributes: { id } },
      choices.map(([value, label]) => labelled("option", { value }, label)),
    ),
  ],
  draw({ id }, value: string | number) {
    byId<HTMLSelectElement>(id).value = String(value);
  },
  wire(control, change) {
    const list = byId<HTMLSelectElement>(control.id);
    const rule = fieldRule(control);
    const isNumeric = rule.kind === "choice" && typeof rule.default === "number";
    list.addEventListener("change", () => change(isNumeric ? Number(list.value) : list.value));
  },
};

const sliders: ControlKind<SliderControl> = {
  build(control) {
    const { min, max, step } = limits(control);
    const factor = sliderFactor(control);
    return [
      element("div", { className: "slider-wrap" }, [
        element("input", {
          className: "slider",
          type: "range",
          attributes: { id: control.id, min: Number(min) * factor, max: Number(max) * factor, step },
        }),
        element("output", {
          className: "slider-val",
          attributes: { id: control.valueId, for: control.id },
        }),
      ]),
    ];
  },
  draw(control, value: number) {
    // What the operator is moving, or has moved and not yet sent, is newer than the store.
    if (activeSlider === control.id || isWaiting(control.id)) return;
    const shown = Math.round(value * sliderFactor(control) * 100) / 100;
    byId<HTMLInputElement>(control.id).value = String(shown);
    showSliderValue(control, shown);
  },
  wire(control, change) {
    const slider = byId<HTMLInputElement>(control.id);
    slider.addEventListener("input", () => {
      const shown = Number(slider.value);
      showSliderValue(control, shown);
      sendWhenRested(control.id, control.waitMs, () => change(shown / sliderFactor(control)));
    });
  },
};

const colours: ControlKind<ColourControl> = {
  build: ({ id }) => [element("input", { type: "color", attributes: { id } })],
  draw({ id }, value: string) {
    if (!isWaiting(id)) showTyped(byId(id), value);
  },
  wire({ id }, change) {
    const picker = byId<HTMLInputElement>(id);
    // It tells of every colour that the pointer passes.
    picker.addEventListener("input", () =>
      sendWhenRested(id, WATCHED_REST_MS, () => change(picker.value.toUpperCase())),
    );
  },
};

const sessions: ControlKind<SessionsControl> = {
  build: (control) => [
    element(
      "div",
      {
        className: "choices",
        attributes: { id: control.id, role: "group", "aria-labelledby": `${control.id}Label` },
      },
      SESSION_MODES.map((mode) =>
        element("label", { className: "choice" }, [
          element("input", { type: "checkbox", attributes: sessionBoxMark(control, mode) }),
          i18nElement("span", {}, SESSION_NAMES[mode].key),
        ]),
      ),
    ),
  ],
  draw(control, filter: SessionFilter) {
    for (const [mode, box] of sessionBoxes(control)) box.checked = filter[mode];
  },
  wire(control, change) {
    // The host replaces the filter as a whole.
    byId(control.id).addEventListener("change", () =>
      change(Object.fromEntries([...sessionBoxes(control)].map(([mode, box]) => [mode, box.checked]))),
    );
  },
};

const sounds: ControlKind<SoundControl> = {
  build: ({ id, placeholder, ...sound }) => [
    element("div", { className: "file-choice" }, [
      element("input", {
        type: "text",
        attributes: { id, readonly: "", placeholder: t(placeholder) },
        dataset: { i18nAttr: `placeholder:${placeholder}` },
      }),
      soundButton(sound.chooseId, sound.chooseLabel ?? "overlays.common.chooseFile", sound.chooseTitle),
      soundButton(sound.defaultId, sound.defaultLabel ?? "overlays.common.useDefault", sound.defaultTitle),
    ]),
  ],
  draw({ id }, path: string) {
    byId<HTMLInputElement>(id).value = soundName(path);
  },
  wire({ id, reel, chooseId, choose, defaultId, defaultPath }, change) {
    let hideRefusal = () => {};
    byId(chooseId).addEventListener("click", async () => {
      const answer = await chooseSound((file) =>
        choose === "chooseHighlightsAudio" ? api[choose](reel, file) : api[choose](file),
      );
      if (answer) hideRefusal();
      if (answer?.ok) {
        byId<HTMLInputElement>(id).value = soundName(answer.filePath);
        change(answer.filePath);
      } else if (answer) hideRefusal = showNotice(serverText(answer));
    });
    byId(defaultId).addEventListener("click", () => change(defaultPath));
  },
};

function soundButton(id: string, label: string, title?: string): HTMLElement {
  const button = i18nElement("button", { className: "btn-sm", type: "button", attributes: { id } }, label);
  if (title) {
    button.title = t(title);
    button.dataset["i18nAttr"] = `title:${title}`;
  }
  return button;
}

/** The operator's own sounds lie in a folder of the host's; their name is what tells them apart. */
const soundName = (path: string) => path.replace(/^media\/.*\//, "");

const KINDS = {
  switch: switches,
  number: numbers,
  list: lists,
  slider: sliders,
  sessions,
  sound: sounds,
  colour: colours,
};

export const kindOf = (control: Control) => KINDS[control.kind] as unknown as ControlKind<Control>;

export function labelled<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: ElementProperties,
  label: Label,
): HTMLElementTagNameMap[Tag] {
  return typeof label === "string"
    ? i18nElement(tag, properties, label)
    : element(tag, { ...properties, text: label.fixed });
}

let activeSlider: string | null = null;

/** A slider under the operator's hand keeps its place whatever the host tells meanwhile. */
export function followActiveSlider(): void {
  document.addEventListener("pointerdown", ({ target }) => {
    if (target instanceof HTMLElement && target.classList.contains("slider")) activeSlider = target.id;
  });
  for (const end of ["pointerup", "pointercancel"]) {
    document.addEventListener(end, () => {
      activeSlider = null;
    });
  }
}

/** Fields that the operator has typed into and not yet confirmed. */
const unconfirmedFields = new WeakSet<EventTarget>();

/** Half a number under the operator's fingers stays, whatever the host tells meanwhile. So does a colour being chosen. */
export function keepTypedNumbers(): void {
  document.addEventListener("input", ({ target }) => target && unconfirmedFields.add(target), true);
  document.addEventListener("change", ({ target }) => target && unconfirmedFields.delete(target), true);
  document.addEventListener("focusout", ({ target }) => {
    // Typed back to what it was is no change, and others may have made one meanwhile.
    if (target && unconfirmedFields.delete(target)) applyUI(panel.config);
  });
}

export function showTyped(field: HTMLInputElement, shown: string): void {
  if (!unconfirmedFields.has(field)) field.value = shown;
}

/** An English browser drops the comma of whoever types "2,5", and has 25. The point is understood in every language. */
function takeCommaAsPoint(input: HTMLInputElement): void {
  input.addEventListener("keydown", (event) => {
    if (event.key !== ",") return;
    event.preventDefault();
    document.execCommand("insertText", false, ".");
  });
}

/** The browser turns a focused number up and down when the operator only wants to scroll the page. */
export function keepNumbersFromWheel(): void {
  document.addEventListener("wheel", ({ target }) => {
    if (target instanceof HTMLInputElement && target.type === "number") target.blur();
  });
}

const SLIDER_TEXTS: Record<SliderUnit, (shown: number) => string> = {
  seconds: (shown) => `${shown}s`,
  percent: (shown) => `${shown}%`,
  zoom: tm3ZoomText,
  hour: tm3HourText,
};

function tm3ZoomText(percent: number): string {
  return percent <= 0 ? t("overlays.trackmap3d.zoomWhole") : `${percent}%`;
}

function showSliderValue({ valueId, shows }: SliderControl, shown: number): void {
  byId(valueId).textContent = SLIDER_TEXTS[shows](shown);
}

function limits(control: Control): { min: number | ""; max: number | ""; step: number } {
  const rule = fieldRule(control);
  if (rule.kind !== "number") throw new Error(`${control.id} needs a number field`);
  const [min = rule.min ?? "", max = rule.max ?? "", step] = rule.control ?? [];
  const decimals = "decimals" in control ? control.decimals : undefined;
  return { min, max, step: step ?? (decimals ? 10 ** -decimals : 1) };
}

function writeNumber(id: string, value: number, decimals?: number): void {
  showTyped(byId(id), decimals === undefined ? String(value) : value.toFixed(decimals));
}

const SESSION_NAMES: Record<SessionMode, { key: string; idEnding: string }> = {
  PRACTICE: { key: "overlays.common.sessions.practice", idEnding: "Practice" },
  QUALIFY: { key: "overlays.common.sessions.qualify", idEnding: "Qualy" },
  RACE: { key: "overlays.common.sessions.race", idEnding: "Race" },
  WARMUP: { key: "overlays.common.sessions.warmup", idEnding: "Warmup" },
  TESTING: { key: "overlays.common.sessions.testing", idEnding: "Testing" },
};

function sessionBoxMark({ boxes }: SessionsControl, mode: SessionMode): Record<string, string> {
  return "idPrefix" in boxes
    ? { id: boxes.idPrefix + SESSION_NAMES[mode].idEnding }
    : { [boxes.attribute]: mode };
}

function* sessionBoxes(control: SessionsControl): Generator<[SessionMode, HTMLInputElement]> {
  const boxes = byId(control.id).querySelectorAll("input");
  for (const [index, mode] of SESSION_MODES.entries()) yield [mode, boxes[index]!];
}

/** The settings cards are always in the page, in a drawer or in their holder. */
function byId<Found extends HTMLElement = HTMLElement>(id: string): Found {
  const found = $<Found>(`#${id}`);
  if (!found) throw new Error(`The page has no element ${id}`);
  return found;
}
