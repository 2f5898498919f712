// Renders the program's wordmark, shown while a series or league has no logo of its own, for the tower's header and for title
// cards that fill the picture: node workshop/run.mjs workshop/wordmark.ts
import { mkdirSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname } from "node:path";
import { chromium } from "playwright-core";
import { findBrowser } from "./setup.mjs";

/** As the header shows it. */
const SIZE = { width: 176, height: 63 };
const PICTURES = [
  { target: "public/images/iRacing-Inline-BW-White.png", scale: 2 },
  { target: "public/assets/branding/tarvel-logo-light.png", scale: 11 },
];
const face = readFileSync(
  createRequire(import.meta.url).resolve(
    "@fontsource-variable/mona-sans/files/mona-sans-latin-wdth-normal.woff2",
  ),
).toString("base64");

const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
for (const { target, scale } of PICTURES) {
  const page = await browser.newPage({ viewport: SIZE, deviceScaleFactor: scale });
  await page.setContent(`
<style>
  @font-face {
    font-family: Wordmark;
    src: url(data:font/woff2;base64,${face});
    font-stretch: 75% 125%;
    font-weight: 200 900;
  }
  body {
    display: grid;
    height: 100vh;
    margin: 0;
    color: #e9e8ec;
    font: 900 36px / 1 Wordmark;
    font-stretch: 118%;
    letter-spacing: 0.5px;
    place-items: center;
  }
</style>
TARVEL`);
  await page.evaluate(() => document.fonts.ready);
  mkdirSync(dirname(target), { recursive: true });
  await page.screenshot({ path: target, omitBackground: true });
}
await browser.close();
