// Writes and paints what else the film's prepared venue shows: node workshop/run.mjs workshop/intro/prepared-pictures.ts
// Plaques, figures and walls come from the same code as those of any circuit. Run prepared-venue.ts and circuit.ts before.

import { readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { build } from "esbuild";
import { chromium } from "playwright-core";
import type { CircuitData } from "../../public/broadcast/intro/circuit-content";
import type { IntroModel } from "../../public/broadcast/intro/model";
import { projectPoint } from "../../public/broadcast/intro/plane";
import { type CameraKey, clamp, sampleCamera } from "../../public/broadcast/intro-3/timeline";
import { findBrowser } from "../setup.mjs";

const TARGET = "public/broadcast/intro-3/assets";
const FACES = "node_modules/@fontsource-variable/mona-sans/files";
/**
 * Nothing has to listen at this address, because the route below answers each request under it
 * from disk. Pictures loaded from the page's own origin leave a canvas readable, which toDataURL
 * needs.
 */
const PAGE = "http://workshop/";

const read = (name: string) => JSON.parse(readFileSync(join(TARGET, name), "utf8"));
const circuit: CircuitData = read("circuit.json");
const camera: CameraKey[] = read("camera.json");

/** The corners' tiles in the frame, ten times a second while they stand. */
const tiles = Array.from({ length: 35 }, (_, i) => {
  // Runs from 18 to 21.4 seconds; the rounding removes the noise of binary fractions.
  const t = Number((18 + i / 10).toFixed(1));
  const view = sampleCamera(camera, t, []);
  const quads = circuit.turns.map(([x, y]) => {
    // The third row of the view gives the divisor of perspective at this place, so a tile shrinks
    // as its corner lies farther away.
    const weight = view[6]! * x + view[7]! * y + view[8]!;
    const [middle, foot] = projectPoint(view, x, y);
    // With a first column of length 1, a weight of 1.2 gives 42 / 1.2 = 35 pixels, while a weight
    // of 2 gives 21, which is raised to 28.
    const side = clamp((42 * Math.hypot(view[0]!, view[3]!)) / weight, 28, 44);
    // The projected corner is the middle of the tile's lower edge, and the tile stays an upright
    // square however the plane is tilted.
    const [left, right, head] = [middle - side / 2, middle + side / 2, foot - side];
    return [
      [left, head],
      [right, head],
      [right, foot],
      [left, foot],
    ].map((corner) => corner.map((value) => Number(value.toFixed(2))));
  });
  // The quads keep the order of circuit.turns, so only their index tells which corner they belong
  // to.
  return { t, quads };
});
writeFileSync(join(TARGET, "number-quads.json"), `${JSON.stringify(tiles)}\n`);

const model: IntroModel = {
  series: { name: "Race Weekend" },
  event: { title: "Monza", year: 2026, round: null },
  track: {
    ...{ id: 239, name: "Autodromo Nazionale Monza", shortName: "Monza", locationName: "Monza" },
    ...{ country: "Italy", latitude: 45.6216, longitude: 9.2811, terrain: "monza", sectors: [0, 0.35, 0.59] },
    ...{ zones: [], zoneLabel: "DRS ZONES" },
    stats: [
      { label: "Corners", value: "11" },
      { label: "Track length", value: "5.793 KM / 3.600 MILES" },
      { label: "Altitude", value: "162 METRES" },
    ],
    history: [
      { label: "Opened", value: "1922" },
      { label: "Longest straight", value: "Rettifilo Tribune" },
      { label: "Direction", value: "Clockwise" },
    ],
  },
  branding: { partners: [] },
  calendar: [],
};
/**
 * Looked up by the name of each label in circuit.json, so a label added there needs its caption
 * here.
 */
const captions = {
  ...{ "sector-1": "SECTOR 1", "sector-2": "SECTOR 2", "sector-3": "SECTOR 3" },
  ...{ "active-aero": "DRS ZONES", overtake: "DETECTION" },
};

/**
 * Bundled in memory as one script that leaves its exports in the global "pictures", where paint
 * finds them. The paths start from the working directory.
 */
const { outputFiles } = await build({
  stdin: {
    contents: `export * from "./public/broadcast/intro/circuit-pictures";
      export { canvas, containImage, loadFonts, loadImage } from "./public/broadcast/intro/typography";
      export { ITEMS } from "./public/broadcast/intro-3/graphics";`,
    resolveDir: ".",
  },
  ...{ bundle: true, write: false, format: "iife", globalName: "pictures", target: "es2022" },
});
const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
try {
  const page = await browser.newPage();
  // Only the last part of a path counts, so fonts and logos are found whatever folder is asked
  // for. Anything else, the page itself included, is an empty document.
  await page.route(`${PAGE}**`, (route) => {
    const file = basename(new URL(route.request().url()).pathname);
    if (file.endsWith(".woff2")) return route.fulfill({ path: join(FACES, file) });
    if (file.endsWith(".png")) return route.fulfill({ path: join("public/assets/branding", file) });
    return route.fulfill({ contentType: "text/html", body: "" });
  });
  // Comes before the script is added, since navigating would discard its global.
  await page.goto(PAGE);
  await page.addScriptTag({ content: outputFiles[0]!.text });
  // The function travels as source text: it can't use this module's variables, and what it takes
  // and returns must survive serialising.
  const pictures = await page.evaluate(paint, { model, captions, labels: circuit.labels });
  for (const [name, picture] of Object.entries(pictures)) {
    const file = Buffer.from(picture.split(",")[1]!, "base64");
    writeFileSync(join(TARGET, name), name.endsWith(".svg") ? wrapped(picture, name) : file);
  }
  function wrapped(picture: string, name: string): string {
    const [width, height] = sizeOf(Buffer.from(picture.split(",")[1]!, "base64"));
    const size = `width="${width}" height="${height}"`;
    return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><title>${basename(name, ".svg")}</title><image ${size} href="${picture}"/></svg>\n`;
  }
} finally {
  await browser.close();
}

/** Of a PNG, where both stand in its first lines. */
function sizeOf(picture: Buffer): [width: number, height: number] {
  // Eight bytes of signature, four of length and four of chunk type come before the width. The
  // bytes 00 00 04 51 there read as 1105.
  return [picture.readUInt32BE(16), picture.readUInt32BE(20)];
}

type Pictures = typeof import("../../public/broadcast/intro/circuit-pictures") &
  typeof import("../../public/broadcast/intro/typography") &
  Pick<typeof import("../../public/broadcast/intro-3/graphics"), "ITEMS">;

/** Runs in the page. By file name, as data addresses. */
async function paint(given: {
  model: IntroModel;
  captions: Record<string, string>;
  labels: CircuitData["labels"];
}): Promise<Record<string, string>> {
  const paints = (globalThis as unknown as { pictures: Pictures }).pictures;
  // Text drawn on a canvas before its face has loaded stays in the fallback face, so this is
  // awaited first.
  await paints.loadFonts();
  // The ending decides how a picture is stored: ".svg" entries must be PNG data, whose size is
  // read for the wrapper, and others are written as they are.
  const files: Record<string, string> = {};
  for (const label of given.labels) {
    const picture = paints.labelPicture(label, given.captions[label.name]!);
    files[`${label.name}.svg`] = picture.canvas.toDataURL();
  }
  // Pictures and ITEMS are matched by position, so their orders must agree or files get each
  // other's names.
  for (const [i, picture] of paints.barPictures(given.model, null).entries()) {
    files[`${paints.ITEMS[i]![0]}.svg`] = picture.canvas.toDataURL();
  }
  const strip = paints.canvas(1105, 52);
  paints.containImage(strip, await paints.loadImage("/tarvel-logo-light.png"), 0, 0, 1105, 52);
  files["partners.svg"] = strip.canvas.toDataURL();
  files["opening.webp"] = paints.openingPicture(given.model).canvas.toDataURL("image/webp", 0.8);
  files["exit-wall.webp"] = paints.wallPicture(given.model).canvas.toDataURL("image/webp", 0.8);
  return files;
}
