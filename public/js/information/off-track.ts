// The card for a driver who has left the track, spun or crashed, and in which turn. Its panel is painted for every picture.

import type { NoticeDisplay, NoticePayloads } from "../../../contract/feed";
import { CARD, stateAt, type TimelineState } from "../../broadcast/off-track/timeline";
import { lastingPen } from "../common/lasting-pen";
import { COLOURS } from "../common/look";
import { buildCornerZones, type CornerZone, findIncidentCorner } from "../corner-logic";
import { readableDriverColor } from "../driver-format";
import { normalizePlaybackClock } from "../playback-clock";
import { loadTrackGeometry } from "../track-geometry";
import { namesOf } from "./parts";

type Incident = NoticePayloads["offTrack"];
/** Of a notice, what the card goes by. */
type Display = Pick<Partial<NoticeDisplay>, "durationMs" | "fixed" | "_playback" | "_playbackClock">;

const SHORTEST_MS = 1500;
const USUAL_MS = 7000;
const OPENED_MS = 1079;
/** It turns white and fades within its own time. */
const LEAVES_MS = 1166.666;
const LEAVES_AT_S = 5;
const HOLDS_AT_S = 4.99;

const HEIGHT = 60;
/** They lean as far as the card is high, and fade out towards its middle. */
const STRIPES = { width: 5.2, step: 15.5, endAt: 120 };
const ALERT = "#bdae25";
const PANEL = ["#22222c", "#15151f", "#101018"] as const;

const WARNING_SIGN = `
<svg viewBox="0 0 40 36" fill="none" stroke="currentColor" stroke-width="2.8" stroke-linecap="round" stroke-linejoin="round">
  <path d="M20 3 37 33H3zM20 13.500V22.500"/>
  <circle cx="20" cy="27.500" r="2.100" fill="currentColor" stroke="none"/>
</svg>`;

interface OffTrackCard extends HTMLElement {
  /** Puts it to this moment. From there it runs by itself. */
  syncOffTrack(display: Display, elapsedMs: number): void;
  disposeOffTrack(): void;
}

/** What all notices are made with. */
interface NoticeTools {
  makeElement(tag: string, className?: string, text?: string): HTMLElement;
  ensureFlagsLoaded(): Promise<boolean>;
  setFlagInto(box: HTMLElement | null, flairName: string): boolean;
}

/** As wide as the `size` card, so that it is one of the row of notices. */
export function createOffTrackCard(
  { payload: incident }: { payload: Incident },
  size: HTMLElement,
  { makeElement, ensureFlagsLoaded, setFlagInto }: NoticeTools,
): OffTrackCard {
  const box = (className: string, ...content: HTMLElement[]) => {
    const element = makeElement("div", className);
    element.append(...content);
    return element;
  };
  size.className = "offtrack-size";
  size.ariaHidden = "true";
  const canvas = makeElement("canvas", "offtrack-background") as HTMLCanvasElement;
  const warning = box("offtrack-warning");
  warning.innerHTML = WARNING_SIGN;
  const turn = box("offtrack-turn");
  const country = box("offtrack-country");
  country.dataset["flairName"] = incident.flairName;
  const [firstName, surname] = namesOf(incident);
  const copy = box(
    "offtrack-copy",
    warning,
    box("offtrack-label", makeElement("div", "offtrack-title", incidentTitle(incident.incident)), turn),
    box(
      "offtrack-driver",
      makeElement("div", "offtrack-first info-first", firstName),
      makeElement("div", "offtrack-last info-last", surname),
    ),
    country,
  );
  const element = box("info-card info-offtrack", size, canvas, copy);
  // Against the middle of its panel.
  element.style.setProperty("--info-driver-color", readableDriverColor(incident.colors, PANEL[1]));
  void ensureFlagsLoaded().then((areThere) => areThere && setFlagInto(country, incident.flairName));
  void turnAt(incident).then((label) => {
    if (label) turn.textContent = `TURN ${label}`;
  });

  const state = stateAt(0);
  let painted = "";
  let picture = 0;
  let rest: ReturnType<typeof setTimeout> | undefined;
  let display: Display = {};
  let anchor = { elapsedMs: 0, atMs: 0, rate: 0 };

  function draw(): void {
    const { atMs, rate } = anchor;
    const elapsedMs = anchor.elapsedMs + (performance.now() - atMs) * rate;
    const isSettled = !paint(filmTime(display, elapsedMs));
    if (rate === 0) return;
    const stillMs = display.fixed ? Number.POSITIVE_INFINITY : leavesAtMs(display) - elapsedMs;
    if (!isSettled || elapsedMs < OPENED_MS || stillMs <= 0) picture = requestAnimationFrame(draw);
    // A card that stands costs nothing.
    else if (stillMs < Number.POSITIVE_INFINITY) rest = setTimeout(draw, stillMs / rate);
  }

  function stopDrawing(): void {
    cancelAnimationFrame(picture);
    clearTimeout(rest);
  }

  /** False once the picture is there already. */
  function paint(time: number): boolean {
    const width = element.clientWidth;
    const pixelRatio = Math.min(2, devicePixelRatio || 1);
    stateAt(time, state);
    // While the card holds, nothing changes but the time.
    const look = JSON.stringify({ ...state, time: 0, width, pixelRatio });
    if (look === painted) return false;
    if (width === 0) return true;
    painted = look;
    const x = (unit: number) => (unit * width) / CARD.width;
    const { topLeft, topRight, bottomRight, bottomLeft } = state;
    const corners = [`${x(topLeft)}px 0`, `${x(topRight)}px 0`, `${x(bottomRight)}px 100%`];
    element.style.clipPath = `polygon(${corners}, ${x(bottomLeft)}px 100%)`;
    element.style.opacity = String(state.opacity);
    element.style.setProperty("--offtrack-alert", alertColour(state));
    copy.style.opacity = String(state.text);
    paintPanel(canvas, state, { width, pixelRatio });
    return true;
  }

  return Object.assign(element, {
    syncOffTrack(next: Display, elapsedMs: number) {
      stopDrawing();
      display = next;
      const { paused, speed } = normalizePlaybackClock(next._playbackClock);
      const rate = next._playback === true ? (paused ? 0 : speed) : 1;
      anchor = { elapsedMs: Math.max(0, elapsedMs), atMs: performance.now(), rate };
      draw();
    },
    disposeOffTrack: stopDrawing,
  });
}

/** Where the film stands. Long notices hold its middle, and those without an end stay there. */
export function filmTime(display: Display, elapsedMs: number): number {
  const leavingMs = elapsedMs - leavesAtMs(display);
  const isLeaving = !display.fixed && elapsedMs >= OPENED_MS && leavingMs >= 0;
  return isLeaving ? LEAVES_AT_S + leavingMs / 1000 : Math.min(elapsedMs / 1000, HOLDS_AT_S);
}

function leavesAtMs({ durationMs }: Display): number {
  return Math.max(SHORTEST_MS, durationMs || USUAL_MS) - LEAVES_MS;
}

export function incidentTitle(incident?: string): string {
  if (incident === "spin") return "SPIN";
  return incident === "crash" ? "CRASH" : "OFF TRACK";
}

let track: { key: string; zones: Promise<CornerZone[]> } | undefined;

/** Its label, and empty where nobody knows it. */
export async function turnAt({
  turn,
  trackId = 0,
  lapPct = -1,
  turnCount,
}: Partial<Incident>): Promise<string> {
  if (turn) return String(turn);
  if (!(trackId > 0 && lapPct >= 0)) return "";
  const key = `${trackId}:${turnCount || 0}`;
  if (track?.key !== key) track = { key, zones: zonesOf(trackId, turnCount) };
  return findIncidentCorner(await track.zones, lapPct)?.label ?? "";
}

async function zonesOf(trackId: number, turnCount: number | undefined): Promise<CornerZone[]> {
  const geometry = await loadTrackGeometry(trackId, { turnCount }).catch(() => null);
  if (!geometry) {
    console.warn(`Nobody knows the turns of track ${trackId}.`);
    // The next incident asks again.
    track = undefined;
  }
  return buildCornerZones(geometry?.corners ?? []);
}

function alertColour({ white }: TimelineState): string {
  return white > 0.5 ? COLOURS.text : ALERT;
}

function paintPanel(
  canvas: HTMLCanvasElement,
  state: TimelineState,
  { width, pixelRatio }: { width: number; pixelRatio: number },
): void {
  const size = [Math.round(width * pixelRatio), Math.round(HEIGHT * pixelRatio)] as const;
  if (canvas.width !== size[0]) [canvas.width, canvas.height] = size;
  const pen = lastingPen(canvas);
  pen.setTransform(pixelRatio, 0, 0, pixelRatio, 0, 0);
  const panel = pen.createLinearGradient(0, 0, 0, HEIGHT);
  for (const [at, colour] of PANEL.entries()) panel.addColorStop([0, 0.48, 1][at]!, colour);
  pen.fillStyle = panel;
  pen.fillRect(0, 0, width, HEIGHT);

  pen.strokeStyle = alertColour(state);
  pen.lineWidth = STRIPES.width;
  for (let x = -HEIGHT; x < STRIPES.endAt; x += STRIPES.step) {
    pen.globalAlpha = Math.max(0, 0.3 * (1 - Math.max(0, x + 30) / 150)) * state.stripes;
    pen.beginPath();
    pen.moveTo(x, HEIGHT);
    pen.lineTo(x + HEIGHT, 0);
    pen.stroke();
  }
  if (state.glint > 0.001) paintGlint(pen, state, width / CARD.width);
  pen.globalAlpha = 1;
}

/** Two slanted bands of fine dots, on the edges of the opening card. */
function paintGlint(pen: CanvasRenderingContext2D, state: TimelineState, scale: number): void {
  pen.globalAlpha = 0.72 * state.glint;
  pen.globalCompositeOperation = "lighter";
  pen.fillStyle = dots ??= dotPattern(pen);
  const bands = [
    [state.topLeft, 0, 90],
    [state.topRight, -90, 0],
  ] as const;
  for (const [corner, from, to] of bands) {
    const x = corner * scale;
    pen.beginPath();
    pen.moveTo(x + from, 0);
    pen.lineTo(x + to, 0);
    pen.lineTo(x + to - HEIGHT, HEIGHT);
    pen.lineTo(x + from - HEIGHT, HEIGHT);
    pen.fill();
  }
  pen.globalCompositeOperation = "source-over";
}

let dots: CanvasPattern | undefined;

function dotPattern(pen: CanvasRenderingContext2D): CanvasPattern {
  const tile = document.createElement("canvas");
  tile.width = tile.height = 12;
  const tilePen = lastingPen(tile);
  tilePen.fillStyle = COLOURS.text;
  tilePen.fillRect(1, 1, 5.2, 5.2);
  const pattern = pen.createPattern(tile, "repeat")!;
  pattern.setTransform(new DOMMatrix().scale(1 / 3));
  return pattern;
}
