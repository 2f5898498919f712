// Renders the tower's own wordmark, shown while a series or league has no logo of its own:
// node workshop/run.mjs workshop/wordmark.ts
import { mkdirSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname } from "node:path";
import { chromium } from "playwright-core";
import { findBrowser } from "./setup.mjs";

// Twice the size at which the header shows it.
const SIZE = { width: 176, height: 63 };
const SCALE = 2;
const target = "public/images/iRacing-Inline-BW-White.png";
const face = readFileSync(
  createRequire(import.meta.url).resolve(
    "@fontsource-variable/mona-sans/files/mona-sans-latin-wdth-normal.woff2",
  ),
).toString("base64");

const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
const page = await browser.newPage({ viewport: SIZE, deviceScaleFactor: SCALE });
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
await browser.close();
