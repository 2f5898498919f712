// The moving panel behind many graphics: slanted forms that drift to the left while each closes and opens again. The
// markup is built once; its style sheet, "/css/motion-background.css", does all the moving.

import { type MaybeClock, normalizePlaybackClock } from "./playback-clock";

const SOURCE_WIDTH = 1664;
const SOURCE_HEIGHT = 932;
const LOOP_DURATION_SECONDS = 16;
const SHORTEST_FORM_SECONDS = 5.6;
/** The drift is put right only when a viewer could notice. */
const DRIFT_TOLERANCE_MS = 100;
const driven = new WeakSet<Element>();

/** The panel as a whole runs so many times as slowly as its layers do beside each other. */
const SLOWED = 2.1;
/** Seconds that a form of each layer takes beside the others, before they are varied. */
const FORM_MOTION: Readonly<Record<number, number>> = Object.freeze({
  1: 4.05,
  2: 3,
  3: 2.1,
  4: 4.8,
  5: 2.95,
  6: 2.95,
});

interface Form {
  x: number;
  y: number;
  width: number;
  height: number;
  layer: number;
}

const form = (x: number, y: number, width: number, height: number, layer: number): Form =>
  Object.freeze({ x, y, width, height, layer });

const FORMS: readonly Form[] = Object.freeze([
  form(564, 0, 199, 146, 5),
  form(643, 0, 182, 146, 5),
  form(722, 0, 182, 146, 5),
  form(868, 0, 106, 65, 5),
  form(919, 0, 105, 65, 5),
  form(901, 0, 295, 229, 6),
  form(1382, 78, 245, 207, 6),
  form(1439, 77, 225, 208, 6),
  form(279, 244, 267, 190, 1),
  form(379, 244, 269, 190, 1),
  form(479, 244, 269, 190, 1),
  form(0, 290, 224, 229, 2),
  form(548, 394, 389, 310, 4),
  form(653, 392, 391, 312, 4),
  form(758, 393, 391, 312, 4),
  form(181, 533, 463, 398, 3),
  form(0, 602, 141, 144, 3),
  form(707, 737, 239, 194, 6),
  form(766, 736, 242, 195, 6),
  form(25, 837, 125, 95, 3),
  form(833, 497, 497, 434, 6),
  form(912, 210, 752, 721, 6),
]);

const PATTERN_MARKUP = [-100, 0, 100].map(tileMarkup).join("");

export function motionBackgroundMarkup(extraClass = ""): string {
  const classes = `tv-motion-background ${extraClass.trim()}`.trim();
  return `<div class="${classes}" data-forms="${FORMS.length}"><div class="tv-motion-background__forms">${PATTERN_MARKUP}</div></div>`;
}

/** Lets the panel drift with its card's own time: in a replay it runs, stands still and jumps with the replay. */
export function driveMotionBackground(background: Element, elapsedMs: number, clock: MaybeClock): void {
  const { paused, speed } = clock ? normalizePlaybackClock(clock) : { paused: false, speed: 1 };
  const hasChanged = background.classList.contains("is-paused") !== paused;
  background.classList.toggle("is-paused", paused);
  // Live it runs by itself, once it has been put right after a replay.
  if (!clock && !driven.delete(background)) return;
  if (clock) driven.add(background);
  for (const loop of loopsIn(background, hasChanged)) {
    if (!paused) loop.playbackRate = speed;
    const isOff = Math.abs(Number(loop.currentTime) - elapsedMs) > DRIFT_TOLERANCE_MS;
    if (paused || isOff) loop.currentTime = elapsedMs;
  }
}

const knownLoops = new WeakMap<Element, readonly Animation[]>();

/** Whoever asks the browser for them makes it work out all styles of the page at once, which takes longer than all else. */
function loopsIn(background: Element, hasChanged: boolean): readonly Animation[] {
  const known = knownLoops.get(background) ?? [];
  // A background that was hidden meanwhile has others.
  const isCurrent = known.length > 0 && known.every(({ currentTime }) => currentTime !== null);
  if (isCurrent && !hasChanged) return known;
  const loops = background.getAnimations({ subtree: true });
  knownLoops.set(background, loops);
  return loops;
}

function tileMarkup(offset: number): string {
  const style = `left:${offset}%;--tv-motion-loop-duration:${LOOP_DURATION_SECONDS}s`;
  const forms = FORMS.map((each, index) => formMarkup(each, index, offset)).join("");
  return `<div class="tv-motion-background__tile" style="${style}">${forms}</div>`;
}

function formMarkup(each: Form, index: number, offset: number): string {
  const { x, y, height, layer } = each;
  const { width, skewDegrees } = slantedBox(each);
  // Neighbours that moved alike would read as one.
  const factor = 0.94 + ((7 * index + layer) % 5) * 0.03;
  const phase = ((13 * index + 3 * layer) % 11) / 11;
  const seconds = Math.max(SHORTEST_FORM_SECONDS, SLOWED * FORM_MOTION[layer]! * factor);
  const opensFromLeft = (index + layer) % 2 === 0;
  const style = [
    `left:${percent(x, SOURCE_WIDTH)}`,
    `top:${percent(y, SOURCE_HEIGHT)}`,
    `width:${percent(width, SOURCE_WIDTH)}`,
    `height:${percent(height, SOURCE_HEIGHT)}`,
    `--tv-motion-form-duration:${seconds.toFixed(3)}s`,
    `--tv-motion-form-delay:${(-seconds * phase).toFixed(3)}s`,
    `--tv-motion-skew:${skewDegrees.toFixed(3)}deg`,
    `transform-origin:${opensFromLeft ? "0" : "100%"} 100%`,
  ].join(";");
  const direction = opensFromLeft ? "from-left" : "from-right";
  return `<div class="tv-motion-background__form" data-form="${index + 1}" data-tile="${offset}" data-direction="${direction}" style="${style}"></div>`;
}

/** The upright box that fills the form's place once it is skewed. */
function slantedBox({ width, height }: Form): { width: number; skewDegrees: number } {
  const slant = Math.min(height, 0.96 * width);
  return { width: width - slant, skewDegrees: (-Math.atan2(slant, height) * 180) / Math.PI };
}

function percent(value: number, size: number): string {
  return `${((value / size) * 100).toFixed(3)}%`;
}
