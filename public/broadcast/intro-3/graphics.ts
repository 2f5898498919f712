// The bar with the circuit's figures, painted anew only while something in it moves.

import { CanvasTexture, LinearFilter, type Mesh, type Texture } from "three";
import { PALETTE } from "../intro/palette";
import { canvas, type Surface } from "../intro/typography";
import { ORDER } from "./draw-order";
import { screenMesh } from "./geometry";
import type { SceneUniforms } from "./scene-uniforms";
import { HEIGHT, smooth, WIDTH } from "./timeline";

interface InformationBar {
  mesh: Mesh;
  textures: Texture[];
  update(t: number): void;
}

/** Name, and bounds in the frame. */
export const ITEMS = Object.freeze([
  ["header", 303, 719, 459, 34],
  ["laps", 300, 772, 140, 60],
  ["length", 579, 772, 389, 60],
  ["altitude", 1084, 772, 250, 60],
  ["history-1", 251, 772, 300, 60],
  ["history-2", 574, 772, 496, 60],
  ["history-3", 1090, 772, 260, 60],
] as const);

const TOP = 700;
const BAR_HEIGHT = 200;
const PANEL = { x: 226, y: 11, width: 1148, height: 145 };

/** Seconds of the part. */
const SHOWS = [2.89, 21.18] as const;
/** Cells come one after the other, from left to right. */
const COMES = {
  panel: [2.89, 3.12],
  stripes: [3.1, 3.39],
  header: [3.29, 3.48],
  grows: [3.35, 3.68],
  cells: { first: [3.61, 3.86], next: 0.21 },
  dividers: [4.08, 4.4],
} as const;
/** The circuit's figures give way to what has happened there. */
const CHANGES = { cells: { first: [11.94, 12.36], next: 0.22 }, dividers: [12.02, 12.7] } as const;
const LEAVES = {
  cells: [20.28, 20.58],
  shrinks: [20.52, 20.75],
  header: [20.53, 20.72],
  panel: [20.79, 21.16],
} as const;
const COLUMNS = 3;
const CHANGED = CHANGES.cells.first[1] + (COLUMNS - 1) * CHANGES.cells.next;

/** Of the circuit's content. */
interface Figures {
  /** The bar's header, then six figures. */
  graphicsImages: readonly Surface[];
  showHistory: boolean;
}

export function createGraphics(uniforms: SceneUniforms, content: Figures): InformationBar {
  const items = content.graphicsImages.map((surface) => surface.canvas);
  const hasHistory = content.showHistory;
  const surface = canvas(WIDTH, BAR_HEIGHT);
  const texture = new CanvasTexture(surface.canvas);
  Object.assign(texture, { minFilter: LinearFilter, generateMipmaps: false });
  const mesh = screenMesh(BAR, { ...uniforms, map: { value: texture } }, ORDER.figures);
  let painted: string | number = "";
  return {
    mesh,
    textures: [texture],
    update(t) {
      mesh.visible = t >= SHOWS[0] && t <= SHOWS[1];
      const state = stateAt(t, hasHistory);
      if (state === painted) return;
      painted = state;
      surface.clearRect(0, 0, WIDTH, BAR_HEIGHT);
      if (state !== "before" && state !== "after") paintBar(surface, items, t, hasHistory);
      texture.needsUpdate = true;
    },
  };
}

const BAR = `
uniform sampler2D map;
void main() {
  float row = (1.0 - vUv.y) * ${HEIGHT.toFixed(1)} - ${TOP.toFixed(1)};
  if (row < 0.0) discard;
  gl_FragColor = texture2D(map, vec2(vUv.x, 1.0 - row / ${BAR_HEIGHT.toFixed(1)}));
}`;

/** A moment at which something moves is a state of its own. */
function stateAt(t: number, hasHistory: boolean): string | number {
  if (t < SHOWS[0]) return "before";
  if (t > SHOWS[1]) return "after";
  const leaves = LEAVES.cells[0];
  if (t >= COMES.dividers[1] && t < (hasHistory ? CHANGES.cells.first[0] : leaves)) return "figures";
  if (hasHistory && t >= CHANGED && t < leaves) return "history";
  return t;
}

function paintBar(
  surface: Surface,
  items: readonly CanvasImageSource[],
  t: number,
  hasHistory: boolean,
): void {
  // It comes in from its left edge, and leaves towards its right one.
  const left = smooth(...LEAVES.panel, t);
  const width = PANEL.width * smooth(...COMES.panel, t) * (1 - left);
  const height = 37 + 108 * smooth(...COMES.grows, t) * (1 - smooth(...LEAVES.shrinks, t));
  const changed = (from: number, until: number) => (hasHistory ? smooth(from, until, t) : 0);
  surface.save();
  clipTo(surface, PANEL.x + PANEL.width * left, PANEL.y, width, height);
  paintPanel(surface, t);

  const headerIn = smooth(...COMES.header, t);
  const headerOut = smooth(...LEAVES.header, t);
  surface.globalAlpha = headerIn * (1 - headerOut);
  drawItem(surface, items, 0, -14 * (1 - headerIn) - 18 * headerOut);

  const out = smooth(...LEAVES.cells, t);
  /** Figures come from above and entries from below, each within its own cell. */
  const drawCell = (item: number, progress: number, direction: number) => {
    if (progress <= 0) return;
    const [, x, , width] = ITEMS[item]!;
    surface.save();
    clipTo(surface, x, 72, width, 62);
    surface.globalAlpha = 1 - out;
    drawItem(surface, items, item, direction * (1 - progress) * 59 - 64 * out);
    surface.restore();
  };
  for (let column = 0; column < COLUMNS; column++) {
    const inTurn = ({ first: [from, until], next }: typeof COMES.cells | typeof CHANGES.cells) =>
      [from + next * column, until + next * column] as const;
    const change = changed(...inTurn(CHANGES.cells));
    drawCell(column + 1, smooth(...inTurn(COMES.cells), t) * (1 - change), -1);
    drawCell(column + 1 + COLUMNS, change, 1);
  }

  const moved = changed(...CHANGES.dividers);
  surface.globalAlpha = (1 - out) * smooth(...COMES.dividers, t);
  surface.fillStyle = "rgba(255, 255, 255, 0.2)";
  for (const x of [503 + 60 * moved, 1010 + 69 * moved]) surface.fillRect(x - 0.5, 78, 1, 48);
  surface.restore();
}

function paintPanel(surface: Surface, t: number): void {
  const { x, y, width, height } = PANEL;
  const dark = surface.createLinearGradient(0, y, 0, y + height);
  dark.addColorStop(0, "#232230");
  dark.addColorStop(0.32, "#1a1b27");
  dark.addColorStop(1, "#0d0b17");
  surface.fillStyle = dark;
  surface.fillRect(x, y, width, height);

  surface.save();
  clipTo(surface, x, 49, width, 110);
  surface.globalAlpha = 0.022;
  surface.fillStyle = PALETTE.text;
  for (let stripe = -2; stripe <= 15; stripe++) {
    const left = x + 112 * stripe;
    fillShape(surface, [left, 11], [left + 32, 11], [left - 112, 160], [left - 144, 160]);
  }
  surface.restore();

  surface.save();
  clipTo(surface, x, 24, width * smooth(...COMES.stripes, t), 26);
  surface.fillStyle = PALETTE.accent;
  for (const down of [0, 11]) {
    fillShape(surface, [x, 26 + down], [297, 26 + down], [286, 34 + down], [x, 34 + down]);
    fillShape(surface, [792, 26 + down], [x + width, 26 + down], [x + width, 34 + down], [781, 34 + down]);
  }
  surface.restore();
}

function drawItem(surface: Surface, items: readonly CanvasImageSource[], item: number, shift: number): void {
  const [, x, y, width, height] = ITEMS[item]!;
  surface.drawImage(items[item]!, x, y - TOP + shift, width, height);
}

function fillShape(surface: Surface, ...points: [x: number, y: number][]): void {
  surface.beginPath();
  for (const point of points) surface.lineTo(...point);
  surface.fill();
}

function clipTo(surface: Surface, x: number, y: number, width: number, height: number): void {
  surface.beginPath();
  surface.rect(x, y, width, height);
  surface.clip();
}
