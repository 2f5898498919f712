// Everything of the film that is page and not canvas: the names of the tyres, the card at the end, and what shows when.

import { marqueFontText } from "../driver-format-core";
import { clamp } from "../scene/numbers";
import type { IntroSessionModel } from "./session-model";
import { type IntroFrame, introFrame } from "./timeline";
import type { AvailableTyre } from "./tyre-model";

export interface IntroStage {
  readonly element: HTMLElement;
  readonly canvas: HTMLCanvasElement;
  show(): void;
  hide(): void;
  /** Shows what belongs to this moment, and says what the canvas is to draw. */
  setPhase(elapsedMs: number, durationMs: number, hasTyres: boolean): IntroFrame;
  write(model: IntroSessionModel): void;
  setLogo(address: string | null | undefined, series: string): void;
}

const FADE_MS = 550;
const PHASES = ["is-opening", "is-globe", "is-track"];
const byId = <Element extends HTMLElement>(id: string) => document.getElementById(id) as Element;

/** What a page can show of a text that came from outside. */
export function cleanText(value: unknown, fallback = "--"): string {
  return marqueFontText(value).replace(/\s+/g, " ").trim() || fallback;
}

export function openStage(): IntroStage {
  const element = byId("introStage");
  const written = new Map<string, string>();
  let tyresKey = "";

  function setProperty(name: string, value: string): void {
    if (written.get(name) === value) return;
    written.set(name, value);
    element.style.setProperty(name, value);
  }

  function writeTyres(tyres: readonly AvailableTyre[]): void {
    const key = JSON.stringify(tyres);
    if (key === tyresKey) return;
    tyresKey = key;
    byId("introTyreChoices").replaceChildren(...tyres.map(chipOf));
    byId("introTyreLabels").replaceChildren(...tyres.map((tyre) => labelOf(tyre, tyres.length)));
  }

  return {
    element,
    canvas: byId<HTMLCanvasElement>("introCanvas"),

    show() {
      element.classList.remove("is-concealed");
      element.classList.add("is-active");
      element.setAttribute("aria-hidden", "false");
    },

    hide() {
      element.className = "intro-stage is-concealed";
      element.setAttribute("aria-hidden", "true");
      written.clear();
    },

    setPhase(elapsedMs, durationMs, hasTyres) {
      const frame = introFrame(elapsedMs, hasTyres);
      const isSequence = elapsedMs < frame.tyreStartMs;
      for (const [index, name] of PHASES.entries()) {
        element.classList.toggle(name, isSequence && frame.sequence.index === index);
      }
      element.classList.toggle("is-tyres", frame.tyreActive);
      element.classList.toggle("is-session-card", frame.sessionCard);
      setProperty("--tyre-labels", String(frame.tyre.labels));
      setProperty("--blackout", String(frame.tyre.blackout));
      const leaving = clamp((durationMs - elapsedMs) / FADE_MS);
      setProperty("--card", String(clamp((elapsedMs - frame.sessionCardStartMs) / FADE_MS) * leaving));
      // The whole stage leaves with the card, or the black behind it would be cut to the race.
      setProperty("--stage", String(leaving));
      return frame;
    },

    write(model) {
      writeTyres(model.tyres);
      byId("introEndSeries").textContent = cleanText(model.seriesName, "RACE WEEKEND");
      byId("introEndSession").textContent = cleanText(model.sessionName, "SESSION");
      const round = model.round ? [`ROUND ${model.round}`] : [];
      const place = [cleanText(model.country || model.place, "")].filter(Boolean);
      const separator = Object.assign(document.createElement("span"), {
        className: "intro-session-card__separator",
        textContent: "·",
      });
      const between = round.length > 0 && place.length > 0 ? [separator] : [];
      byId("introEndRound").replaceChildren(...round, ...between, ...place);
    },

    setLogo(address, series) {
      const logo = byId<HTMLImageElement>("introEndLogo");
      logo.hidden = !address;
      logo.alt = series;
      if (address && logo.getAttribute("src") !== address) logo.src = address;
    },
  };
}

function chipOf({ name, letter, color }: AvailableTyre): HTMLElement {
  const chip = Object.assign(document.createElement("span"), { className: "intro-tyre-chip", title: name });
  chip.setAttribute("aria-label", name);
  chip.style.setProperty("--compound", color);
  chip.append(Object.assign(document.createElement("b"), { textContent: letter }));
  return chip;
}

/** Stands over its wheel. */
function labelOf({ name, color, description, badgeColor }: AvailableTyre, count: number): HTMLElement {
  const label = Object.assign(document.createElement("div"), { className: "intro-tyre-label" });
  label.style.width = `${Math.min(23, 82 / count)}cqw`;
  label.style.setProperty("--compound", color);
  label.append(Object.assign(document.createElement("strong"), { textContent: name }));
  if (description) {
    const badge = Object.assign(document.createElement("span"), { textContent: description });
    badge.style.setProperty("--badge", badgeColor);
    label.append(badge);
  }
  return label;
}
