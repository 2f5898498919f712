// The drawings of what lies around a circuit, as plain polygons under the names of their groups.
import type { ShapePath, Vector2 } from "three";
import { SVGLoader } from "three/addons/loaders/SVGLoader.js";
import type { SceneryLayer } from "../../contract/track";

type LayerPoint = [x: number, y: number];

export interface TrackLayerElement {
  /** Lower-case id of the nearest group that has one, or "". */
  group: string;
  rings: LayerPoint[][];
  /** Only in groups that the caller wants as solid bodies. */
  shapes?: { outline: LayerPoint[]; holes: LayerPoint[][] }[];
}

interface LayerOptions {
  /** Straight pieces for each curve of the drawing. */
  detail?: number;
  solid?(group: string): boolean;
}

type TerrainLayer = "background" | "inactive" | "pitroad";

const MIN_STEP = 0.02;

/** Never rejects: a drawing that cannot be had is an empty text. */
export async function loadTrackLayers<Layer extends SceneryLayer = TerrainLayer>(
  trackId: number,
  layers: readonly Layer[] = ["background", "inactive", "pitroad"] as TerrainLayer[] as Layer[],
): Promise<Record<Layer, string>> {
  const texts = await Promise.all(
    layers.map(async (layer) => {
      try {
        const response = await fetch(`/data/track-scenery/${trackId}/${layer}.svg`);
        return response.ok ? await response.text() : "";
      } catch {
        return "";
      }
    }),
  );
  return Object.fromEntries(layers.map((layer, i) => [layer, texts[i]])) as Record<Layer, string>;
}

export function layerElements(
  drawing: string,
  { detail = 4, solid }: LayerOptions = {},
): TrackLayerElement[] {
  const outline = (curves: { getPoints(divisions: number): Vector2[] }) =>
    thinnedPoints(curves.getPoints(detail), MIN_STEP);
  return filledPaths(drawing).flatMap(({ group, path }) => {
    const rings = path.subPaths.map(outline).filter(isRing);
    if (rings.length === 0) return [];
    if (!solid?.(group)) return [{ group, rings }];
    const shapes = path
      .toShapes()
      .map((shape) => ({ outline: outline(shape), holes: shape.holes.map(outline).filter(isRing) }))
      .filter((shape) => isRing(shape.outline));
    return [{ group, rings, shapes }];
  });
}

/** What a drawing fills, in drawing order. */
export function filledPaths(drawing: string): { group: string; path: ShapePath }[] {
  if (!drawing) return [];
  return new SVGLoader().parse(drawing).paths.flatMap((path) => {
    const { node, style } = path.userData as { node?: Element; style?: { fill?: string } };
    return style?.fill && style.fill !== "none" ? [{ group: groupOf(node), path }] : [];
  });
}

/** Without points that lie closer to the last kept one than `minStep`, and without a repeated first one at the end. */
export function thinnedPoints(points: readonly Vector2[], minStep: number): LayerPoint[] {
  const kept: LayerPoint[] = [];
  const areApart = ([x, y]: LayerPoint, [fromX, fromY]: LayerPoint) =>
    Math.hypot(x - fromX, y - fromY) > minStep;
  for (const { x, y } of points) {
    if (kept.length === 0 || areApart([x, y], kept.at(-1)!)) kept.push([x, y]);
  }
  while (kept.length > 3 && !areApart(kept[0]!, kept.at(-1)!)) kept.pop();
  return kept;
}

function isRing(points: readonly LayerPoint[]): boolean {
  return points.length >= 3;
}

function groupOf(node: Element | undefined): string {
  return node?.closest('g[id]:not([id=""])')?.id.trim().toLowerCase() ?? "";
}
