// Fits what is drawn at one size into a source of another: never cropped, never distorted, kept at its alignment.

export interface SourceLayout {
  width: number;
  height: number;
  /** What must fit; by default the whole of `width` × `height`. */
  contentWidth?: number;
  contentHeight?: number;
  sourceWidth: number;
  sourceHeight: number;
  scale?: number;
  /** From 0 (left or top) to 1 (right or bottom). */
  alignX?: number;
  alignY?: number;
}

export interface SourceRect {
  /** The asked scale, or less where the source is too small for it. */
  scale: number;
  width: number;
  height: number;
  renderedWidth: number;
  renderedHeight: number;
  left: number;
  top: number;
}

export function sourceRect(input: SourceLayout): SourceRect {
  const width = sizeOr(input.width, 1);
  const height = sizeOr(input.height, 1);
  const sourceWidth = sizeOr(input.sourceWidth, 1);
  const sourceHeight = sizeOr(input.sourceHeight, 1);
  const fitting = Math.min(
    numberOr(input.scale, 1),
    sourceWidth / sizeOr(input.contentWidth, width),
    sourceHeight / sizeOr(input.contentHeight, height),
  );
  const scale = Math.max(0, fitting);
  const renderedWidth = width * scale;
  const renderedHeight = height * scale;
  return {
    scale,
    width,
    height,
    renderedWidth,
    renderedHeight,
    left: (sourceWidth - renderedWidth) * share(input.alignX),
    top: (sourceHeight - renderedHeight) * share(input.alignY),
  };
}

/** Regions are designed for a canvas of 1080 lines. */
const DESIGN_LINES = 1080;

type RegionInSource = Pick<SourceLayout, "width" | "height" | "sourceWidth" | "sourceHeight">;

/**
 * How large a region is drawn at 100 %. On a canvas of any size it has the same share of the picture; in a source of its own, cut to
 * the region, it has its full size.
 */
export function shareOfCanvas(source: RegionInSource): number {
  return isCanvas(source) ? Math.min(source.sourceWidth, source.sourceHeight) / DESIGN_LINES : 1;
}

export function isCanvas({ width, height, sourceWidth, sourceHeight }: RegionInSource): boolean {
  const isOwn = sourceWidth <= 1.25 * width && sourceHeight <= 1.25 * height;
  const aspect = sourceWidth / sourceHeight;
  // From an upright telephone to three monitors side by side.
  return !isOwn && aspect > 0.5 && aspect < 3.6;
}

const numberOr = (value: unknown, fallback: number) =>
  Number.isFinite(value) ? (value as number) : fallback;
const sizeOr = (value: unknown, fallback: number) => Math.max(1, numberOr(value, fallback));
const share = (value: unknown) => Math.min(1, Math.max(0, numberOr(value, 0)));
