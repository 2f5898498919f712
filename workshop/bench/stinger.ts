// What one frame of the cards over a cut costs where there is no graphics card. A pixel is read back, since a browser may put off
// drawing for as long as nobody looks.

import { startStage } from "../../tests/support/stage";
import { bundleForPage } from "../bundle.mjs";
import { type Figure, launchBrowser } from "./measuring";

const CARDS = `
import { loadTypefaces } from "./typefaces";
import { createLapTransition } from "./lap-renderer";
import { createDriverTransition, createLogoTransition } from "./renderer";

export async function measure() {
  await loadTypefaces("LEHTOVAARA");
  const picture = new Image();
  picture.src = "/assets/branding/tarvel-logo-light.png";
  await picture.decode();
  const canvas = document.createElement("canvas");
  const driver = { firstName: "Aino", surname: "Lehtovaara" };
  return {
    lap: median(canvas, createLapTransition(canvas, 12), 3530),
    driver: median(canvas, createDriverTransition(canvas, picture, driver), 1340),
    logo: median(canvas, createLogoTransition(canvas, picture, "RACE START"), 1430),
  };
}

function median(canvas, render, endMs) {
  const costs = [];
  for (let ms = 50; ms < endMs; ms += 50) {
    const startedAt = performance.now();
    render(ms);
    canvas.getContext("2d").getImageData(0, 0, 1, 1);
    costs.push(performance.now() - startedAt);
  }
  return costs.sort((one, other) => one - other)[costs.length >> 1];
}
`;
const LIMITS_MS = { lap: 40, driver: 120, logo: 120 };

export async function benchStinger(): Promise<Figure[]> {
  const script = await bundleForPage({
    stdin: { contents: CARDS, resolveDir: "public/js/replay-transition", loader: "ts" },
    globalName: "cards",
  });
  const stage = await startStage();
  const browser = await launchBrowser();
  try {
    const page = await browser.newPage();
    await page.goto(`${stage.origin}/fullscreen.html`);
    await page.addScriptTag({ content: script });
    const costs = (await page.evaluate("cards.measure()")) as typeof LIMITS_MS;
    return Object.entries(LIMITS_MS).map(([card, limit]) => ({
      name: `cut: a frame of the ${card}'s card, median`,
      value: costs[card as keyof typeof costs],
      unit: "ms",
      limit,
    }));
  } finally {
    await browser.close();
    await stage.stop();
  }
}
