// Draws the badges below the tyres' names once, as pictures. With their shadows and gradients they would otherwise be painted
// anew in every frame, since they move with the wheels.

/** While a badge has it, its picture shows and its own decoration does not. */
const READY = "has-artwork";
const BADGE = ".intro-tyre-badge";
const DECORATION = [
  "background",
  "width",
  "height",
  "padding-top",
  "padding-right",
  "padding-bottom",
  "padding-left",
  "border-top",
  "border-right",
  "border-bottom",
  "border-left",
  "border-radius",
  "box-shadow",
];

/** Layout pixels. */
interface BadgeCapture {
  width: number;
  height: number;
  /** Room around it for its shadow. */
  pad: number;
  markup: string;
}

const px = (value: string) => Number.parseFloat(value) || 0;

/** Lives as long as the film that its badges belong to. */
export class IntroTyreBadgeArtwork {
  private readonly records = new Map<HTMLElement, HTMLCanvasElement>();
  private elements: HTMLElement[] = [];
  private captureKey = "";
  private revision = 0;
  private disposed = false;
  private pending: Promise<boolean> = Promise.resolve(true);

  constructor(private readonly root: HTMLElement) {}

  /**
   * True when every badge has its picture, false when a newer call has taken over. It costs next to nothing as long as no badge
   * has changed. After a failure all of them keep what they had, and the next call tries again.
   */
  prepare(): Promise<boolean> {
    if (this.disposed) return Promise.resolve(false);
    const badges = [...this.root.querySelectorAll<HTMLElement>(BADGE)];
    const captures = badges.map(capture);
    const ratio = devicePixelRatio || 1;
    const key = JSON.stringify([captures, ratio]);
    const areSame =
      badges.length === this.elements.length && badges.every((badge, i) => badge === this.elements[i]);
    if (key === this.captureKey && areSame) return this.pending;
    this.captureKey = key;
    this.elements = badges;
    for (const badge of this.records.keys()) if (!badges.includes(badge)) this.forget(badge);
    this.pending = this.replaceAll(badges, captures, ratio, ++this.revision);
    return this.pending;
  }

  private async replaceAll(
    badges: readonly HTMLElement[],
    captures: readonly BadgeCapture[],
    ratio: number,
    own: number,
  ): Promise<boolean> {
    const drawn = await Promise.allSettled(captures.map((each) => raster(each, ratio)));
    const failed = drawn.find((result) => result.status === "rejected");
    const isCurrent = !this.disposed && own === this.revision;
    if (failed || !isCurrent) {
      for (const result of drawn) if (result.status === "fulfilled") release(result.value);
      if (!isCurrent) return false;
      this.captureKey = "";
      throw failed!.reason;
    }
    for (const [i, badge] of badges.entries()) {
      this.forget(badge);
      const picture = (drawn[i] as PromiseFulfilledResult<HTMLCanvasElement>).value;
      badge.prepend(picture);
      badge.classList.add(READY);
      this.records.set(badge, picture);
    }
    return true;
  }

  private forget(badge: HTMLElement): void {
    const picture = this.records.get(badge);
    if (!picture) return;
    badge.classList.remove(READY);
    release(picture);
    this.records.delete(badge);
  }

  dispose(): void {
    this.disposed = true;
    this.revision++;
    for (const badge of [...this.records.keys()]) this.forget(badge);
    this.elements = [];
  }
}

function capture(badge: HTMLElement): BadgeCapture {
  const wasReady = badge.classList.contains(READY);
  badge.classList.remove(READY);
  try {
    const style = getComputedStyle(badge);
    const copy = document.createElement("div");
    copy.setAttribute("xmlns", "http://www.w3.org/1999/xhtml");
    for (const name of [...DECORATION, "box-sizing"])
      copy.style.setProperty(name, style.getPropertyValue(name));
    const sizeOf = (size: string, ...edges: string[]) =>
      style.boxSizing === "border-box" ? px(size) : edges.reduce((sum, edge) => sum + px(edge), px(size));
    const { paddingLeft, paddingRight, borderLeftWidth, borderRightWidth } = style;
    const { paddingTop, paddingBottom, borderTopWidth, borderBottomWidth } = style;
    const pad = Math.ceil(shadowReach(style.boxShadow));
    Object.assign(copy.style, { position: "absolute", left: `${pad}px`, top: `${pad}px`, margin: "0" });
    return {
      width: sizeOf(style.width, paddingLeft, paddingRight, borderLeftWidth, borderRightWidth),
      height: sizeOf(style.height, paddingTop, paddingBottom, borderTopWidth, borderBottomWidth),
      pad,
      markup: new XMLSerializer().serializeToString(copy),
    };
  } finally {
    badge.classList.toggle(READY, wasReady);
  }
}

/** How far the outer ones of a list of shadows reach beyond their box. */
export function shadowReach(shadows: string): number {
  const outer = shadows
    .replace(/rgba?\([^)]*\)/g, "")
    .split(",")
    .filter((shadow) => !shadow.includes("inset"));
  const reaches = outer.map((shadow) => {
    const [x = 0, y = 0, blur = 0, spread = 0] = (shadow.match(/-?[\d.]+(?=px)/g) ?? []).map(Number);
    return Math.max(Math.abs(x), Math.abs(y)) + 1.5 * Math.max(0, blur) + Math.max(0, spread);
  });
  return Math.max(0, ...reaches);
}

async function raster(
  { width, height, pad, markup }: BadgeCapture,
  ratio: number,
): Promise<HTMLCanvasElement> {
  const [W, H] = [width, height].map((side) => Math.ceil((side + 2 * pad) * ratio)) as [number, number];
  const [boxWidth, boxHeight] = [W / ratio, H / ratio];
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${W}" height="${H}" viewBox="0 0 ${boxWidth} ${boxHeight}">
<foreignObject width="${boxWidth}" height="${boxHeight}">${markup}</foreignObject></svg>`;
  const image = new Image();
  const canvas = Object.assign(document.createElement("canvas"), { width: W, height: H });
  canvas.className = "intro-tyre-badge__artwork";
  canvas.setAttribute("aria-hidden", "true");
  Object.assign(canvas.style, { left: `${-pad}px`, top: `${-pad}px` });
  Object.assign(canvas.style, { width: `${boxWidth}px`, height: `${boxHeight}px` });
  try {
    image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawing)}`;
    await image.decode();
    const pen = canvas.getContext("2d", { willReadFrequently: true })!;
    pen.drawImage(image, 0, 0, W, H);
    // Drawn now, and not only when the badge first shows. It also tells whether the browser lets us.
    pen.getImageData(0, 0, 1, 1);
    return canvas;
  } catch (error) {
    release(canvas);
    throw error;
  } finally {
    image.src = "";
  }
}

function release(canvas: HTMLCanvasElement): void {
  canvas.remove();
  Object.assign(canvas, { width: 0, height: 0 });
}
