// Everything here is dark, and many leagues have a logo with black letters. Those get a light edge, and all others stay as they are.

type Picture = HTMLImageElement | HTMLCanvasElement | ImageBitmap;

/** Pixels that are looked at on each side. */
const SAMPLES = 96;
const DARK = 70;
/** Of all that is drawn, so much may vanish without being missed, such as a shadow. */
const MISSED = 0.12;
/** A logo that brings its own ground is read on that. */
const OWN_GROUND = 0.96;

export function isLostOnDark(picture: Picture): boolean {
  // Films are drawn where there is no document.
  const pen = new OffscreenCanvas(SAMPLES, SAMPLES).getContext("2d", { willReadFrequently: true })!;
  pen.drawImage(picture, 0, 0, SAMPLES, SAMPLES);
  return hasDarkShapes(pen.getImageData(0, 0, SAMPLES, SAMPLES).data);
}

/** `pixels` are red, green, blue and alpha. */
export function hasDarkShapes(pixels: Uint8ClampedArray): boolean {
  let [ink, dark] = [0, 0];
  for (let i = 0; i < pixels.length; i += 4) {
    const alpha = pixels[i + 3]! / 255;
    const light = 0.3 * pixels[i]! + 0.59 * pixels[i + 1]! + 0.11 * pixels[i + 2]!;
    ink += alpha;
    if (light < DARK) dark += alpha;
  }
  return ink < (OWN_GROUND * pixels.length) / 4 && dark > MISSED * ink;
}

/** As a filter for elements and for canvases. Three thin ones make an edge, where a single one is but a haze. */
export function lightEdge(width: string): string {
  return Array(3).fill(`drop-shadow(0 0 ${width} #f1f0f4)`).join(" ");
}

/** Whenever the element has got a picture. */
export function keepReadable(logo: HTMLImageElement, width = "1px"): void {
  const decide = () => {
    logo.style.filter = logo.naturalWidth > 0 && isLostOnDark(logo) ? lightEdge(width) : "";
  };
  logo.addEventListener("load", decide);
  if (logo.complete) decide();
}
