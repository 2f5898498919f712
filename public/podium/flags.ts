// The flags of a ceremony: as cloth for its scenes, and as drawings for its cards. One for each country, whoever comes from there.

import { CanvasTexture, SRGBColorSpace, type Texture } from "three";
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
  maps: Record<string, Texture>;
  markup: Record<string, string>;
}

/** Also tells each driver his country. */
export async function flagsFor(
  drivers: readonly (CeremonyDriver & PodiumDriver)[],
  catalog: AnthemCatalog,
): Promise<Flags> {
  const store = await loadStore();
  const flags: Flags = { maps: {}, markup: {} };
  for (const driver of drivers) {
    const known = resolveAnthem(catalog, driver)?.country;
    const country = known?.code ?? (driver.countryCode || NO_COUNTRY.code);
    driver.country = country;
    driver.countryName = uppercase(driver.flairName || known?.name || NO_COUNTRY.name);
    if (Object.hasOwn(flags.maps, country)) continue;
    const names = [driver.flairName, known?.name, NO_COUNTRY.flag].map(normalizeCountry);
    const drawing = names.map((name) => store.get(name)).find(Boolean);
    if (!drawing) throw new Error("Bandeira padrão indisponível.");
    flags.markup[country] = drawing.outerHTML;
    flags.maps[country] = await clothOf(drawing);
  }
  return flags;
}

async function loadStore(): Promise<ReadonlyMap<string, Element>> {
  const response = await fetch(STORE);
  if (!response.ok) throw new Error(`The flags could not be loaded (${response.status}).`);
  const store = document.createElement("template");
  store.innerHTML = await response.text();
  const entries = [...store.content.querySelectorAll(".flag[FlairName]")].flatMap((flag) => {
    const drawing = flag.querySelector("svg");
    return drawing ? [[normalizeCountry(flag.getAttribute("FlairName")), drawing] as const] : [];
  });
  return new Map(entries);
}

async function clothOf(drawing: Element): Promise<Texture> {
  const image = new Image();
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(standaloneDrawing(drawing, { width: 640, height: 480 }))}`;
  await image.decode();
  const canvas = Object.assign(document.createElement("canvas"), CLOTH);
  canvas.getContext("2d")!.drawImage(image, 0, 0, CLOTH.width, CLOTH.height);
  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  return texture;
}
