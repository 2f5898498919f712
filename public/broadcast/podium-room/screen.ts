// What the television in the red room shows: a word out of champagne, then the names of the three.

import type { CanvasTexture } from "three";
import { firstNameOf, isWholeName, surnameOf } from "../../js/driver-format-core";
import { smoothstep } from "../../js/scene/numbers";
import { createCanvas, type Pen, textureOf } from "../../js/scene/paint";
import { ChampagneLetters } from "./bubbles";
import { CAPITALS_RISE, NAMES_COME, PICTURE, SCALE, type ScreenState, screenState } from "./screen-timeline";

export { DURATION, screenState } from "./screen-timeline";

const { width: WIDTH, height: HEIGHT } = PICTURE;
const FACE = "ScreenBrand, sans-serif";
const [FIRST_NAME, SURNAME] = [`300 61px ${FACE}`, `400 61px ${FACE}`];

/** Longer names are narrower: the camera closes in, and sees no more of a row in the end. */
const WIDEST_NAME = 1000;

export class CelebrationScreen {
  readonly canvas = createCanvas(WIDTH, HEIGHT);
  readonly texture: CanvasTexture = textureOf(this.canvas);
  /** Of the last picture, -1 for none. */
  frame = -1;
  readonly #letters = new ChampagneLetters();
  /** Of these names, once they were measured. */
  #rows: readonly Row[] | undefined;

  /** The winner's name first. */
  constructor(private names: readonly string[]) {
    this.texture.anisotropy = 4;
  }

  setNames(names: readonly string[]): void {
    this.names = names;
    this.#rows = undefined;
    this.frame = -1;
  }

  /** Nothing when the picture is still the same. */
  draw(time: number): ScreenState | undefined {
    const frame = Math.floor(time * 60);
    if (frame === this.frame) return undefined;
    this.frame = frame;
    const state = screenState(time);
    const pen = this.canvas.getContext("2d")!;
    pen.globalAlpha = 1;
    paintGround(pen);
    pen.fillStyle = "#fff5e8";
    pen.textBaseline = "middle";
    pen.textAlign = "center";
    const line = (text: string, y: number, size: number, alpha: number, weight = 300) => {
      pen.globalAlpha = alpha;
      pen.font = `${weight} ${size}px ${FACE}`;
      pen.fillText(text, WIDTH / 2, SCALE * y + CAPITALS_RISE * size, 0.89 * WIDTH);
    };
    const title = state.titleAlpha * smoothstep(0.25, 0.73, time);
    line("CONGRATULATIONS", state.titleY, state.titleSize, title, 400);
    // By then its last bubble has burst.
    if (time < 1.5) this.#letters.draw(pen, time, state);
    line("WHAT A RACE", 440, 72, state.celebrate);
    line("MAKING HISTORY", 440, 72, state.history);
    if (state.names > 0) {
      this.#rows ??= this.names.map((name) => rowOf(pen, name));
      drawNames(pen, this.#rows, time);
    }
    pen.fillStyle = "#e9b18f";
    line("TARVEL", 766, 30, 1, 400);
    this.texture.needsUpdate = true;
    return state;
  }

  dispose(): void {
    this.texture.dispose();
  }
}

function paintGround(pen: Pen): void {
  pen.fillStyle = "#100713";
  pen.fillRect(0, 0, WIDTH, HEIGHT);
  const glow = pen.createRadialGradient(620, 260, 30, 740, 440, 1050);
  glow.addColorStop(0, "rgba(158, 18, 44, 0.9)");
  glow.addColorStop(1, "rgba(30, 8, 34, 0)");
  pen.fillStyle = glow;
  pen.fillRect(0, 0, WIDTH, HEIGHT);
}

interface Row {
  first: string;
  surname: string;
  /** Of the first name with its blank, and of both. */
  left: number;
  whole: number;
  squeeze: number;
}

function drawNames(pen: Pen, rows: readonly Row[], time: number): void {
  for (const [i, row] of rows.entries()) {
    pen.save();
    pen.translate(WIDTH / 2, SCALE * (335 + 108 * i));
    drawName(pen, row, time - NAMES_COME.from - NAMES_COME.next * i);
    pen.restore();
  }
}

function rowOf(pen: Pen, name: string): Row {
  const surname = surnameOf(name).toUpperCase();
  const given = firstNameOf(name).toUpperCase();
  const first = isWholeName(surname, given) ? " " : `${given} `;
  const widthOf = (text: string, font: string) => {
    pen.font = font;
    return pen.measureText(text).width;
  };
  const left = widthOf(first, FIRST_NAME);
  const whole = left + widthOf(surname, SURNAME);
  return { first, surname, left, whole, squeeze: Math.min(1, WIDEST_NAME / whole) };
}

/** Wipes in from its left end. */
function drawName(pen: Pen, { first, surname, left, whole, squeeze }: Row, since: number): void {
  pen.scale(squeeze, 1);
  pen.textAlign = "left";
  pen.globalAlpha = smoothstep(0, 0.38, since);
  pen.beginPath();
  pen.rect(-whole / 2 - 2, -50, (whole + 4) * smoothstep(0, 0.5, since), 100);
  pen.clip();
  pen.font = FIRST_NAME;
  pen.fillText(first, -whole / 2, 0);
  pen.font = SURNAME;
  pen.fillText(surname, -whole / 2 + left, 0);
}
