/*
 * Runs the layer parser inside a real Chromium page and checks what it makes of SVG text. The
 * setup opens one page, answers its requests from a route handler and injects the bundled module
 * as a global, which the tests then call through page.evaluate. Drawings go in as arguments and
 * plain data comes back, since callbacks run in the browser and cannot see variables of the test.
 */
import { readFileSync } from "node:fs";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { bundleForPage } from "../workshop/bundle.mjs";
import { findBrowser } from "../workshop/setup.mjs";

type Layers = typeof import("../public/js/track-layers");

/**
 * Holds one case per rule: a hole, an unfilled path, a near-duplicate point, a curve, a line
 * without area and a path outside groups. The unfilled path and the bare line must leave no
 * element.
 */
const DRAWING = `
<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1920 1080">
  <g id="Building Main"><g>
    <path fill="#444" fill-rule="evenodd" d="M0 0H10V10H0V0ZM2 2H8V8H2Z"/>
  </g></g>
  <g id="water"><path fill="none" d="M0 0H10V10Z"/><path fill="#123" d="M0 0L0.01 0L5 0C5 5 5 5 0 5Z"/></g>
  <path d="M0 0L1 0"/>
  <path d="M20 20H30V30Z"/>
</svg>`;

let browser: Browser;
let page: Page;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
  page = await browser.newPage();
  // Must be in place before goto, because the handler also answers for the start page itself.
  await page.route("http://tarvel/**", (route) => {
    const address = route.request().url();
    if (address.endsWith("/inactive.svg")) return route.abort();
    if (address.endsWith("/pitroad.svg")) return route.fulfill({ status: 404, body: "not here" });
    return route.fulfill({
      contentType: "text/html",
      body: address.endsWith("/5/background.svg") ? "<svg/>" : "",
    });
  });
  await page.goto("http://tarvel/");
  // Added after the navigation, which would otherwise discard the global.
  await page.addScriptTag({
    content: await bundleForPage({ entryPoints: ["public/js/track-layers.ts"], globalName: "layers" }),
  });
});
afterAll(() => browser.close());

test("a drawing becomes polygons under the names of their groups", async () => {
  const elements = await page.evaluate((drawing) => {
    const { layerElements } = (window as unknown as { layers: Layers }).layers;
    return layerElements(drawing, { detail: 2, solid: (group) => group.includes("building") });
  }, DRAWING);
  const square = (from: number, to: number) => [
    [from, from],
    [to, from],
    [to, to],
    [from, to],
  ];
  const triangle = square(20, 30).slice(0, 3);
  // Group names come out in lower case, and the predicate sees them so. With detail 2 the curve
  // gives its middle and its end: (5 + 15 + 15 + 0) / 8 = 4.375.
  expect(elements).toEqual([
    {
      group: "building main",
      rings: [square(0, 10), square(2, 8)],
      shapes: [{ outline: square(0, 10), holes: [square(2, 8)] }],
    },
    {
      group: "water",
      rings: [
        [
          [0, 0],
          [5, 0],
          [4.375, 4.375],
          [0, 5],
        ],
      ],
    },
    { group: "", rings: [triangle] },
  ]);
});

test("the scenery of a circuit comes in the groups that maps pick from", async () => {
  const scenery = readFileSync("public/data/track-scenery/9001/background.svg", "utf8");
  const groups = await page.evaluate((drawing) => {
    const { layerElements } = (window as unknown as { layers: Layers }).layers;
    // An element without exactly one shape adds a "no body" entry, which breaks the comparison
    // below.
    const elements = layerElements(drawing, { solid: () => true });
    return [
      ...new Set(elements.map(({ group, shapes }) => (shapes?.length === 1 ? group : `${group}: no body`))),
    ];
  }, scenery);
  expect(groups).toEqual(["water", "pavement", "glossy", "building", "bridge"]);
});

test("drawings that are missing or out of reach are empty texts", async () => {
  const texts = await page.evaluate(() => {
    const { layerElements, loadTrackLayers } = (window as unknown as { layers: Layers }).layers;
    return loadTrackLayers(5).then((layers) => ({ ...layers, none: layerElements(layers.pitroad).length }));
  });
  expect(texts).toEqual({ background: "<svg/>", inactive: "", pitroad: "", none: 0 });
});
