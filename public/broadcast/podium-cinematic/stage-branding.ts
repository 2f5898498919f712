// Dresses the finished stage for the event: panels are painted anew with its logos and names, and the cups get a plaque that says
// which race they are for.

import {
  Box3,
  type CanvasTexture,
  type Group,
  Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  Vector3,
} from "three";
import type { Pen } from "../../js/scene/paint";
import {
  drawLogo,
  FASCIA,
  FRONT_LOGO,
  MOTTO,
  type PanelPlan,
  PLAQUE,
  SERIES_SIDE,
} from "../podium-3d/panels";
import { ground, type Logo, STEP_RED, TEXT, wrap, write, YEAR_TEXT } from "../podium-3d/stage-pictures";
import { PLAQUE_BAND } from "../podium-3d/trophy";

interface Branding {
  brandLogo: Logo;
  seriesLogo: Logo;
  seriesName: string;
  /** Empty where it isn't known. */
  year: string;
}

interface PlaqueTexts {
  seriesName: string;
  track: string;
  year: string;
}

interface DressedStage {
  scene: Object3D;
  trophies?: readonly Group[];
}

type Panel = Mesh<PlaneGeometry, MeshStandardMaterial>;

const EIGHTH = Math.PI / 8;
/** Metres up or down. */
const SAME_HEIGHT = 0.2;

/** Says how many panels of each kind it has found. */
export function rebrandStage({ scene }: DressedStage, branding: Branding) {
  const counts: { fascia: number; front: number; sides: number; motto?: number } = {
    fascia: 0,
    front: 0,
    sides: 0,
  };
  scene.traverse((object) => {
    const canvas = canvasOf(object);
    if (!canvas) return;
    const panel = object as Panel;
    if (panel.name.startsWith(SERIES_SIDE.prefix)) {
      repaint(panel, (pen) => drawSide(pen, branding));
      counts.sides++;
    } else if (isSized(canvas, FASCIA)) {
      repaint(panel, (pen) => drawFascia(pen, branding));
      counts.fascia++;
    } else if (isSized(canvas, FRONT_LOGO)) {
      const { y } = new Box3().setFromObject(panel).getCenter(new Vector3());
      if (Math.abs(y - MOTTO.y) < SAME_HEIGHT) {
        panel.visible = false;
        counts.motto = (counts.motto ?? 0) + 1;
      } else if (Math.abs(y - FRONT_LOGO.y) <= SAME_HEIGHT) {
        repaint(panel, (pen) => drawFront(pen, branding));
        counts.front++;
      }
    }
  });
  return counts;
}

/** Turns the plinths so that one of their sides faces the crowd, and lays the plaques onto it. */
export function seatTrophyPlaques(
  { trophies = [] }: DressedStage,
  texts: PlaqueTexts = { seriesName: "Grand Prix", track: "Autodromo Do Vale", year: "2026" },
): number {
  const radius = (PLAQUE_BAND.bottomRadius + PLAQUE_BAND.topRadius) / 2;
  const width = 0.82 * 2 * radius * Math.sin(EIGHTH);
  const lean = Math.atan(
    (PLAQUE_BAND.bottomRadius - PLAQUE_BAND.topRadius) / (PLAQUE_BAND.top - PLAQUE_BAND.bottom),
  );
  let seated = 0;
  for (const part of trophies.flatMap((cup) => cup.children)) {
    const canvas = canvasOf(part);
    if (!canvas) continue;
    const plaque = part as Panel;
    if (plaque.material instanceof MeshPhysicalMaterial && plaque.material.clearcoat > 0) {
      plaque.geometry.rotateY(EIGHTH);
    } else if (isSized(canvas, PLAQUE)) {
      plaque.geometry.dispose();
      plaque.geometry = new PlaneGeometry(width, width / 4);
      plaque.position.set(0, (PLAQUE_BAND.bottom + PLAQUE_BAND.top) / 2, radius * Math.cos(EIGHTH) + 0.0012);
      plaque.rotation.set(-lean, 0, 0);
      Object.assign(plaque.material, { metalness: 0.75, roughness: 0.32 });
      repaint(plaque, (pen) => drawPlaque(pen, texts));
      seated++;
    }
  }
  return seated;
}

function canvasOf(object: Object3D): HTMLCanvasElement | undefined {
  if (!(object instanceof Mesh) || !(object.material instanceof MeshStandardMaterial)) return undefined;
  const picture = object.material.map?.image as Partial<HTMLCanvasElement> | undefined;
  return picture?.getContext ? (picture as HTMLCanvasElement) : undefined;
}

function isSized(canvas: HTMLCanvasElement, plan: PanelPlan): boolean {
  return canvas.width === plan.canvas.width && canvas.height === plan.canvas.height;
}

function repaint({ material }: Panel, paint: (pen: Pen) => void): void {
  const map = material.map as CanvasTexture<HTMLCanvasElement>;
  const pen = map.image.getContext("2d")!;
  pen.setTransform(1, 0, 0, 1, 0, 0);
  paint(pen);
  map.needsUpdate = true;
}

// ---- Pictures

function drawFascia(pen: Pen, { brandLogo }: Branding): void {
  const { width, height } = ground(pen, FASCIA);
  // The screen covers its lower edge.
  drawLogo(pen, brandLogo, FASCIA, 0.3, 0.4);
  write(pen, "LIVE FROM THE PODIUM", width / 2, 0.64 * height, 0.13 * height, "PodiumSemi", YEAR_TEXT, 9);
}

function drawFront(pen: Pen, { brandLogo }: Branding): void {
  ground(pen, FRONT_LOGO);
  drawLogo(pen, brandLogo, FRONT_LOGO, 0.5, 0.72);
}

/** Logo, series and year, one below the other. */
function drawSide(pen: Pen, { seriesLogo, seriesName, year }: Branding): void {
  const { width, height } = ground(pen, SERIES_SIDE);
  drawLogo(pen, seriesLogo, SERIES_SIDE, 0.17, 0.17);
  const { size, blocks } = fitBlocks(pen, seriesBlocks(seriesName), width, height);
  const [line, gap] = [1.18 * size, 1.1 * size];
  let y = 0.57 * height - heightOf(blocks, size) / 2 + line / 2;
  for (const [i, lines] of blocks.entries()) {
    if (i > 0) {
      pen.fillStyle = STEP_RED;
      pen.fillRect(width / 2 - 46, y - line / 2 + gap / 2 - 3, 92, 6);
      y += gap;
    }
    const [face, color] = i === 0 ? ["PodiumSemi", TEXT] : ["PodiumRegular", YEAR_TEXT];
    for (const text of lines) {
      write(pen, text, width / 2, y, size, face!, color!);
      y += line;
    }
  }
  write(pen, year, width / 2, 0.9 * height, 60, "PodiumRegular", YEAR_TEXT, 6);
}

/** "GT3 World Cup - Round of Spa" has two; a short word never stands alone. */
export function seriesBlocks(name: string): string[][] {
  const blocks = name
    .trim()
    .toUpperCase()
    .split(/(?<=\s)[-–—](?=\s)/);
  return blocks
    .map((block) =>
      block
        .split(/\s+/)
        .filter(Boolean)
        .reduce<string[]>((words, word) => {
          if (word.length <= 2 && words.length > 0) words.push(`${words.pop()} ${word}`);
          else words.push(word);
          return words;
        }, []),
    )
    .filter((words) => words.length > 0);
}

/** The largest letters in which all lines have room. */
function fitBlocks(
  pen: Pen,
  blocks: readonly string[][],
  width: number,
  height: number,
): { size: number; blocks: string[][] } {
  const widest = 0.8 * width;
  let wrapped: string[][] = [];
  for (let size = 76; size >= 28; size -= 2) {
    pen.font = `${size}px PodiumRegular, sans-serif`;
    wrapped = blocks.map((words) => wrap(pen, words, widest));
    const lines = wrapped.flat();
    const fits = lines.every((line) => line.length > 2 && pen.measureText(line).width <= widest);
    if (fits && heightOf(wrapped, size) <= 0.42 * height) return { size, blocks: wrapped };
  }
  return { size: 26, blocks: wrapped };
}

function heightOf(blocks: readonly string[][], size: number): number {
  return blocks.flat().length * 1.18 * size + Math.max(0, blocks.length - 1) * 1.1 * size;
}

function drawPlaque(pen: Pen, { seriesName, track, year }: PlaqueTexts): void {
  const { width, height } = PLAQUE.canvas;
  const gold = pen.createLinearGradient(0, 0, width, height);
  gold.addColorStop(0, "#d9bd7c");
  gold.addColorStop(0.5, "#b8964f");
  gold.addColorStop(1, "#cfae68");
  pen.fillStyle = gold;
  pen.fillRect(0, 0, width, height);
  pen.strokeStyle = "#7d6330";
  pen.lineWidth = 6;
  pen.strokeRect(8, 8, width - 16, height - 16);
  const title = seriesBlocks(seriesName).at(-1)?.join(" ") ?? "";
  const line = (part: number) => ({ x: width / 2, y: part * height, widest: 0.86 * width });
  writeFitted(pen, title, line(0.4), 34, "PodiumSemi", "#2e2716", 3);
  const place = [track.toUpperCase(), year].filter(Boolean).join(" · ");
  writeFitted(pen, place, line(0.72), 26, "PodiumRegular", "#2e2716", 2);
}

/** Smaller where it would be wider than that, but never too small to be read. */
function writeFitted(
  pen: Pen,
  text: string,
  { x, y, widest }: { x: number; y: number; widest: number },
  largest: number,
  face: string,
  color: string,
  spacing: number,
): void {
  const widthAt = (size: number) => {
    pen.font = `${size}px ${face}, sans-serif`;
    return pen.measureText(text).width + spacing * (text.length - 1);
  };
  let size = largest;
  while (size > 13 && widthAt(size) > widest) size--;
  write(pen, text, x, y, size, face, color, spacing);
}
