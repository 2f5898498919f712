// The small flag beside a driver. All drawings lie in one page, which a graphic loads once and copies its flags from.

import { DEFAULT_FLAIR } from "./common/drivers";

const FLAG_STORE_ADDRESS = "/js/tower/flags.html";
const RETRY_MS = 2000;

let loading: Promise<DocumentFragment> | undefined;
let brought: DocumentFragment | undefined;

/** The store that `setDriverFlag` copies from. The promise waits until the page could be loaded, however long. */
export function ensureFlagsLoaded(): Promise<DocumentFragment> {
  return (loading ??= fetchFlagStore());
}

/** For pages on which somebody else has it already, or that can't load it. */
export function takeFlagStore(store: DocumentFragment): void {
  brought = store;
}

async function fetchFlagStore(): Promise<DocumentFragment> {
  for (;;) {
    if (brought) return brought;
    try {
      const response = await fetch(FLAG_STORE_ADDRESS);
      // Kept outside the page, the drawings cost no layout.
      const store = document.createElement("template");
      store.innerHTML = await response.text();
      if (response.ok && store.content.querySelector(".flag")) return store.content;
    } catch {
      // The host is away; it will be back.
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
}

/**
 * Shows a driver's flag in the slot; false when the store has none, and then the slot stays as it was. Whoever has no country, or one that
 * nobody knows, carries the simulator's own.
 */
export function setDriverFlag(
  slot: HTMLElement,
  flairName: string | null | undefined,
  root: ParentNode = document,
): boolean {
  const flair = flairName || DEFAULT_FLAIR;
  if (slot.dataset["flair"] === flair && slot.querySelector("svg")) return true;
  const entry = entryOf(root, flair) ?? entryOf(root, DEFAULT_FLAIR);
  if (!entry) return false;
  slot.replaceChildren(entry.cloneNode(true));
  slot.dataset["flair"] = flair;
  slot.dataset["flagName"] = entry.getAttribute("FlairName") ?? "";
  return true;
}

function entryOf(root: ParentNode, flair: string): Element | null {
  return root.querySelector(`.flag[FlairName="${CSS.escape(flair)}"]`);
}

const pictures = new Map<string, Promise<string>>();

/** The flag as a bitmap, for graphics that move many of them at once. It comes as soon as the store is there. */
export function flagPicture(flairName: string | null | undefined, otherwise = ""): HTMLImageElement {
  const flairs = [flairName ?? "", otherwise];
  const picture = new Image();
  picture.className = "sm__flag-bitmap";
  picture.alt = "";
  const key = flairs.join("|");
  const painted = pictures.get(key) ?? paintFlag(flairs);
  pictures.set(key, painted);
  void painted.then((address) => {
    if (address) picture.src = address;
    else picture.remove();
  });
  return picture;
}

/** Of the first one that the store has. */
async function paintFlag(flairs: readonly string[]): Promise<string> {
  const store = await ensureFlagsLoaded();
  const entry = flairs.map((flair) => entryOf(store, flair)).find(Boolean);
  const drawing = entry?.querySelector("svg");
  if (!drawing) return "";
  const size = { width: 192, height: 144 };
  const canvas = Object.assign(document.createElement("canvas"), size);
  const image = new Image();
  // The pages' policy refuses addresses of blobs.
  image.src = `data:image/svg+xml,${encodeURIComponent(standaloneDrawing(drawing, size))}`;
  await image.decode();
  canvas.getContext("2d")!.drawImage(image, 0, 0);
  return canvas.toDataURL();
}

/** Drawings in the store have no size of their own, and without one a picture made of them is empty. */
export function standaloneDrawing(drawing: Element, size: { width: number; height: number }): string {
  const copy = drawing.cloneNode(true) as Element;
  for (const [name, px] of Object.entries(size)) copy.setAttribute(name, String(px));
  return new XMLSerializer().serializeToString(copy);
}
