// The flags of a ceremony: as cloth for its scenes, and as drawings for its cards. One for each country, whoever comes from there.

import type { CeremonyDriver } from "../../contract/feed";
import type { PodiumDriver } from "../broadcast/podium-sequence/ceremony";
import { type AnthemCatalog, normalizeCountry, resolveAnthem } from "../js/anthem-catalog";
import { standaloneDrawing } from "../js/driver-flag";
import { uppercase } from "./presentation";

const STORE = "/js/tower/flags.html";
/** Drivers without a country carry the simulator's own flag. */
const NO_COUNTRY = { code: "IRACING", flag: "iracing", name: "GLOBAL" };
const CLOTH = { width: 256, height: 160 };

export interface Flags {
  pictures: Record<string, ImageBitmap>;
  markup: Record<string, string>;
}

/** Also tells each driver his country. */
export async function flagsFor(
  drivers: readonly (CeremonyDriver & PodiumDriver)[],
  catalog: AnthemCatalog,
): Promise<Flags> {
  const store = await loadStore();
  const flags: Flags = { pictures: {}, markup: {} };
  for (const driver of drivers) {
    const known = resolveAnthem(catalog, driver)?.country;
    const country = known?.code ?? (driver.countryCode || NO_COUNTRY.code);
    driver.country = country;
    driver.countryName = uppercase(driver.flairName || known?.name || NO_COUNTRY.name);
    if (Object.hasOwn(flags.pictures, country)) continue;
    const names = [driver.flairName, known?.name, NO_COUNTRY.flag].map(normalizeCountry);
    const entry = names.map((name) => store.get(name)).find(Boolean);
    const drawing = entry && drawingIn(entry);
    if (!drawing) throw new Error("Bandeira padrão indisponível.");
    flags.markup[country] = drawing.outerHTML;
    flags.pictures[country] = await pictureOf(drawing);
  }
  return flags;
}

/** Each entry is a line of its own. A ceremony needs ten of them, and the page would stand still while it reads them all. */
async function loadStore(): Promise<ReadonlyMap<string, string>> {
  const response = await fetch(STORE);
  if (!response.ok) throw new Error(`The flags could not be loaded (${response.status}).`);
  const entries = (await response.text()).matchAll(/^<div class="flag" FlairName="([^"]*)">.*$/gm);
  return new Map(Array.from(entries, ([entry, name]) => [normalizeCountry(name), entry]));
}

function drawingIn(entry: string): Element | null {
  const flag = document.createElement("template");
  flag.innerHTML = entry;
  return flag.content.querySelector("svg");
}

async function pictureOf(drawing: Element): Promise<ImageBitmap> {
  const image = new Image();
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(standaloneDrawing(drawing, { width: 640, height: 480 }))}`;
  await image.decode();
  return createImageBitmap(image, {
    resizeWidth: CLOTH.width,
    resizeHeight: CLOTH.height,
    resizeQuality: "high",
  });
}
