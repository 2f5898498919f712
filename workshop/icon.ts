// Renders the program's icon for Windows from the drawing that the control panel has: node workshop/run.mjs workshop/icon.ts
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { chromium } from "playwright-core";
import { findBrowser } from "./setup.mjs";

const SIZES = [16, 20, 24, 32, 40, 48, 64, 256];
/** Of the windows, which Windows makes smaller as it needs. */
const WINDOW_SIZE = 64;
const FOLDER = "assets/icon";

const drawing = readFileSync("desktop/ui/icon.svg", "utf8");
const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
const pictures = new Map<number, Buffer>();
for (const size of SIZES) {
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  await page.setContent(`<style>body { margin: 0 } svg { display: block; width: 100vw }</style>${drawing}`);
  pictures.set(size, await page.screenshot({ omitBackground: true }));
}
await browser.close();

mkdirSync(FOLDER, { recursive: true });
writeFileSync(`${FOLDER}/tarvel.png`, pictures.get(WINDOW_SIZE)!);
writeFileSync(`${FOLDER}/tarvel.ico`, iconFile(pictures));

/** A list of what there is, and then the pictures themselves. */
function iconFile(pictures: ReadonlyMap<number, Buffer>): Buffer {
  const HEAD = 6;
  const ENTRY = 16;
  const list = Buffer.alloc(HEAD + ENTRY * pictures.size);
  list.writeUInt16LE(1, 2);
  list.writeUInt16LE(pictures.size, 4);
  let from = list.length;
  for (const [at, [size, picture]] of [...pictures].entries()) {
    const entry = HEAD + ENTRY * at;
    // 0 stands for 256.
    list.writeUInt8(size % 256, entry);
    list.writeUInt8(size % 256, entry + 1);
    list.writeUInt16LE(1, entry + 4);
    list.writeUInt16LE(32, entry + 6);
    list.writeUInt32LE(picture.length, entry + 8);
    list.writeUInt32LE(from, entry + 12);
    from += picture.length;
  }
  return Buffer.concat([list, ...pictures.values()]);
}
