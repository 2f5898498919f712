// How the film writes and draws on flat surfaces.

import { facesOf, type IntroFamily, OF_FILM } from "../../css/typefaces.mjs";

export { openingDefinitions, outlineText } from "../intro-1/title";
export type { IntroFamily };
export type Surface = CanvasRenderingContext2D;

let fontsPromise: Promise<void> | undefined;

/** Once for each page, also when it fails. */
export function loadFonts(): Promise<void> {
  fontsPromise ??= loadFamilies();
  return fontsPromise;
}

async function loadFamilies(): Promise<void> {
  const faces = facesOf(OF_FILM).map(
    ({ family, source, ...descriptors }) => new FontFace(family, source, descriptors),
  );
  const loaded = await Promise.all(faces.map((face) => face.load()));
  for (const face of loaded) document.fonts.add(face);
}

export function canvas(width: number, height: number): Surface {
  const element = Object.assign(document.createElement("canvas"), { width, height });
  // Painted once, and then read: on the graphics card it would only take room there.
  return element.getContext("2d", { willReadFrequently: true })!;
}

interface TextOptions {
  x?: number;
  /** The baseline. */
  y?: number;
  /** A longer text is drawn narrower, and as high as any other. */
  width: number;
  size?: number;
  family?: IntroFamily;
  color?: string;
  align?: "left" | "center" | "right";
  /** Between the letters; may be negative. */
  spacing?: number;
}

/** Answers the width that the text took. */
export function fittedText(
  surface: Surface,
  text: string,
  {
    x = 0,
    y = 0,
    width,
    size = 40,
    family = "IntroRegular",
    color = "#fff",
    align = "left",
    spacing = 0,
  }: TextOptions,
): number {
  surface.save();
  surface.font = `${size}px ${family}`;
  surface.textAlign = "left";
  surface.fillStyle = color;
  const letters = [...text];
  // Letters that are set one by one keep their distance, also where a pair of them would move together.
  if (spacing !== 0) surface.fontKerning = "none";
  const natural = surface.measureText(text).width + spacing * Math.max(0, letters.length - 1);
  const squeeze = Math.min(1, width / Math.max(1, natural));
  const drawn = natural * squeeze;
  surface.translate(x - drawn * { left: 0, center: 0.5, right: 1 }[align], y);
  surface.scale(squeeze, 1);
  if (spacing === 0) surface.fillText(text, 0, 0);
  else {
    let pen = 0;
    for (const letter of letters) {
      surface.fillText(letter, pen, 0);
      pen += surface.measureText(letter).width + spacing;
    }
  }
  surface.restore();
  return drawn;
}

/** Decoded, and fit for surfaces and textures. */
export async function loadImage(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = "anonymous";
  image.src = url;
  await image.decode();
  return image;
}

/** As large as the box allows, in its middle. */
export function containImage(
  surface: Surface,
  image: HTMLImageElement,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  const scale = Math.min(width / image.naturalWidth, height / image.naturalHeight);
  const [drawnWidth, drawnHeight] = [image.naturalWidth * scale, image.naturalHeight * scale];
  surface.drawImage(
    image,
    x + (width - drawnWidth) / 2,
    y + (height - drawnHeight) / 2,
    drawnWidth,
    drawnHeight,
  );
}
