// How the film writes and draws on flat surfaces.

const LATIN =
  "U+0000-00FF, U+0131, U+0152-0153, U+02BB-02BC, U+02C6, U+02DA, U+02DC, U+2000-206F, U+20AC, U+2122, U+2212, U+2215";
const LATIN_EXTENDED =
  "U+0100-02BA, U+02BD-02C5, U+02C7-02CC, U+02CE-02D7, U+02DD-02FF, U+1E00-1E9F, U+1EF2-1EFF";
const FILES = [
  ["latin", LATIN],
  ["latin-ext", LATIN_EXTENDED],
] as const;

/** Cuts of one typeface: how wide and how heavy. */
const FAMILIES = {
  IntroBlack: ["125%", "900"],
  IntroRegular: ["125%", "400"],
  IntroWide: ["125%", "700"],
  IntroNumber: ["112%", "700"],
  IntroDigits: ["100%", "900"],
  IntroBold: ["112%", "600"],
} as const;
export type IntroFamily = keyof typeof FAMILIES;

export type Surface = CanvasRenderingContext2D;

let fontsPromise: Promise<void> | undefined;

/** Once for each page. Pages stay open for days, so what failed is tried again the next time. */
export function loadFonts(): Promise<void> {
  fontsPromise ??= loadFamilies().catch((error) => {
    fontsPromise = undefined;
    throw error;
  });
  return fontsPromise;
}

async function loadFamilies(): Promise<void> {
  const faces = Object.entries(FAMILIES).flatMap(([family, [stretch, weight]]) =>
    FILES.map(([file, unicodeRange]) => {
      const address = `/fonts/mona-sans/mona-sans-${file}-wdth-normal.woff2`;
      return new FontFace(family, `url("${address}") format("woff2")`, { stretch, weight, unicodeRange });
    }),
  );
  const loaded = await Promise.all(faces.map((face) => face.load()));
  for (const face of loaded) document.fonts.add(face);
}

export function canvas(width: number, height: number): Surface {
  return Object.assign(document.createElement("canvas"), { width, height }).getContext("2d")!;
}

export interface TextOptions {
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
