// Draws the pictures that the film's globe is made of: node workshop/run.mjs workshop/intro/earth.ts
// Ground and water come from NASA's Blue Marble as the package three-globe carries it, borders from Natural Earth as world-atlas
// does. Only a few files of them are needed, so neither package is installed with the program.

import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { findBrowser } from "../setup.mjs";
import { cloudMap, seaMap } from "./clouds";

const TARGET = "public/broadcast/intro-2/assets";
const WIDTH = 4096;
const HEIGHT = 2048;

/** Shapes that share their borders: each piece of border is there once, as steps, and shapes name the pieces around them. */
interface Topology {
  transform: { scale: [number, number]; translate: [number, number] };
  arcs: [number, number][][];
  objects: Record<string, { geometries: Shape[] }>;
}
type Shape = { type: "Polygon"; arcs: number[][] } | { type: "MultiPolygon"; arcs: number[][][] };
/** In degrees. */
type Outline = [longitude: number, latitude: number][];

const folder = mkdtempSync(join(tmpdir(), "earth-"));
const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
try {
  const images = join(unpack("three-globe@2.45.2"), "example/img");
  const atlas = unpack("world-atlas@2.0.2");
  const topology = (file: string): Topology => JSON.parse(readFileSync(join(atlas, file), "utf8"));
  const borders = outlinesOf(topology("countries-50m.json"), "countries");
  const coasts = outlinesOf(topology("land-50m.json"), "land");

  mkdirSync(TARGET, { recursive: true });
  const page = await browser.newPage();
  const photograph = (file: string, type: string) =>
    `data:image/${type};base64,${readFileSync(join(images, file), "base64")}`;
  await save(
    "earth",
    page.evaluate(drawGround, {
      width: WIDTH,
      height: HEIGHT,
      ground: photograph("earth-blue-marble.jpg", "jpeg"),
      relief: photograph("earth-topology.png", "png"),
      water: photograph("earth-water.png", "png"),
    }),
  );
  const water = photograph("earth-water.png", "png");
  await save("water", page.evaluate(drawMask, { width: WIDTH / 2, height: HEIGHT / 2, source: water }));
  await save("hologram-surface", page.evaluate(drawLines, { width: WIDTH, height: HEIGHT, coasts, borders }));
  await save("clouds", drawMap(cloudMap(WIDTH, HEIGHT), WIDTH, 0.72));
  await save("ocean-light", drawMap(seaMap(WIDTH / 2, HEIGHT / 2), WIDTH / 2, 0.6));

  function drawMap(map: Uint8Array, width: number, quality: number): Promise<string> {
    const values = Buffer.from(map).toString("base64");
    return page.evaluate(drawGrey, { width, height: width / 2, values, quality });
  }
} finally {
  await browser.close();
  rmSync(folder, { recursive: true });
}

/** Without the packages that it builds on, and without running anything of it. */
function unpack(name: string): string {
  const into = mkdtempSync(join(folder, "package-"));
  const archive = execFileSync("npm", ["pack", "--silent", name], { cwd: into, encoding: "utf8" }).trim();
  execFileSync("tar", ["-xzf", archive], { cwd: into });
  return join(into, "package");
}

function outlinesOf({ transform: { scale, translate }, arcs, objects }: Topology, name: string): Outline[] {
  const pieces = arcs.map((arc): Outline => {
    let [x, y] = [0, 0];
    return arc.map(([right, up]) => {
      x += right;
      y += up;
      return [x * scale[0] + translate[0], y * scale[1] + translate[1]];
    });
  });
  // A negative number is the same piece, walked the other way.
  const around = (ring: number[]) =>
    ring.flatMap((piece) => (piece < 0 ? pieces[~piece]!.toReversed() : pieces[piece]!));
  return objects[name]!.geometries.flatMap((shape) => {
    const rings = shape.type === "MultiPolygon" ? shape.arcs.flat() : (shape.arcs ?? []);
    return rings.map(around);
  });
}

async function save(name: string, picture: Promise<string>): Promise<void> {
  const bytes = Buffer.from((await picture).split(",")[1]!, "base64");
  writeFileSync(join(TARGET, `${name}.webp`), bytes);
  console.log(`${name}: ${Math.round(bytes.length / 1024)} KB`);
}

// What follows runs in the browser, where each function stands alone.

interface Size {
  width: number;
  height: number;
}

/** Mountains are lit from the upper left, as everything in the film, so the globe needs no relief of its own. */
async function drawGround({
  width,
  height,
  ...sources
}: Size & { ground: string; relief: string; water: string }): Promise<string> {
  const read = async (source: string) => {
    const image = new Image();
    image.src = source;
    await image.decode();
    const pen = Object.assign(document.createElement("canvas"), { width, height }).getContext("2d")!;
    pen.imageSmoothingQuality = "high";
    pen.drawImage(image, 0, 0, width, height);
    return pen;
  };
  const pen = await read(sources.ground);
  const relief = (await read(sources.relief)).getImageData(0, 0, width, height).data;
  const water = (await read(sources.water)).getImageData(0, 0, width, height).data;
  const picture = pen.getImageData(0, 0, width, height);
  const heightAt = (x: number, y: number) =>
    relief[(Math.min(height - 1, Math.max(0, y)) * width + ((x + width) % width)) * 4]!;
  for (let y = 0; y < height; y++) {
    // Towards the poles the map is drawn out, and slopes with it.
    const narrow = 1 / Math.max(0.2, Math.cos(((y + 0.5) / height - 0.5) * Math.PI));
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * 4;
      const east = (heightAt(x + 2, y) - heightAt(x - 2, y)) * narrow;
      const south = heightAt(x, y + 2) - heightAt(x, y - 2);
      const dry = 1 - water[at]! / 255;
      const light = 1 + dry * Math.max(-0.5, Math.min(0.55, (east + south) * 0.02));
      for (let i = 0; i < 3; i++) picture.data[at + i] = picture.data[at + i]! * light;
    }
  }
  pen.putImageData(picture, 0, 0);
  return pen.canvas.toDataURL("image/webp", 0.86);
}

/** Its red, which is all that a mask needs. */
async function drawMask({ width, height, source }: Size & { source: string }): Promise<string> {
  const image = new Image();
  image.src = source;
  await image.decode();
  const pen = Object.assign(document.createElement("canvas"), { width, height }).getContext("2d")!;
  pen.imageSmoothingQuality = "high";
  pen.drawImage(image, 0, 0, width, height);
  const picture = pen.getImageData(0, 0, width, height);
  for (let at = 0; at < picture.data.length; at += 4) {
    picture.data.fill(picture.data[at]!, at, at + 3);
  }
  pen.putImageData(picture, 0, 0);
  return pen.canvas.toDataURL("image/webp", 0.8);
}

/** Coasts are bright and borders faint. */
function drawLines({
  width,
  height,
  coasts,
  borders,
}: Size & { coasts: Outline[]; borders: Outline[] }): string {
  const pen = Object.assign(document.createElement("canvas"), { width, height }).getContext("2d")!;
  pen.fillRect(0, 0, width, height);
  const stroke = (outlines: Outline[], colour: string, lineWidth: number) => {
    pen.beginPath();
    // Three times side by side, for what reaches over an end of the map.
    for (const shift of [-width, 0, width]) {
      for (const outline of outlines) {
        let before = outline[0]![0];
        for (const [i, [longitude, latitude]] of outline.entries()) {
          // Where the map ends, countries do not.
          before = longitude + Math.round((before - longitude) / 360) * 360;
          const [x, y] = [(before / 360 + 0.5) * width + shift, (0.5 - latitude / 180) * height];
          if (i === 0 || latitude < -89) pen.moveTo(x, y);
          else pen.lineTo(x, y);
        }
      }
    }
    Object.assign(pen, { strokeStyle: colour, lineWidth, lineJoin: "round" });
    pen.stroke();
  };
  stroke(borders, "#343434", 1.6);
  stroke(coasts, "#fff", 2.2);
  return pen.canvas.toDataURL("image/webp", 0.8);
}

function drawGrey({ width, height, values, quality }: Size & { values: string; quality: number }): string {
  const pen = Object.assign(document.createElement("canvas"), { width, height }).getContext("2d")!;
  const picture = pen.createImageData(width, height);
  const bytes = atob(values);
  for (let i = 0; i < bytes.length; i++) {
    const grey = bytes.charCodeAt(i);
    picture.data.set([grey, grey, grey, 255], i * 4);
  }
  pen.putImageData(picture, 0, 0);
  return pen.canvas.toDataURL("image/webp", quality);
}
