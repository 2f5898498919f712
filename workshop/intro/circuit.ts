// Writes what the circuit's part of the film moves by: node workshop/run.mjs workshop/intro/circuit.ts
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { LightKey } from "../../public/broadcast/intro-3/scene-uniforms";
import type { CameraKey } from "../../public/broadcast/intro-3/timeline";
import { cameraKeys } from "./circuit-camera";
import { smoothPath } from "./smooth-path";

const TARGET = "public/broadcast/intro-3/assets";

/** Without a speed of its own, the light would swing beyond its values around the quick change, and where it is strongest. */
const STILL = [0, 0, 0];
/** The hour's light on the ground: red, green and blue. */
const LIGHT = [
  { t: 0.8, values: [0.50927, 0.77663, 0.59993] },
  { t: 8, values: [1, 1, 1] },
  { t: 12.6, values: [1.05946, 1.00738, 1.07633], speed: STILL },
  { t: 12.8, values: [0.74914, 0.85457, 0.66597], speed: STILL },
  { t: 16.4, values: [1.27366, 1.02204, 1.17208], speed: STILL },
  { t: 21.4, values: [0.73119, 0.94619, 0.88809] },
];

/** From the frame to the picture of the wall that the camera passes. It comes down from above, and then comes nearer. */
const down = (pixels: number) => [1, 0, 0, 0, 1, pixels, 0, 0];
const WALL = [
  { t: 21.2, values: down(308) },
  { t: 21.2333, values: down(285) },
  { t: 21.2667, values: down(258) },
  { t: 21.3, values: down(246) },
  { t: 21.3333, values: down(229) },
  { t: 21.4, values: [0.97975, 0.012799, 59.021, -0.0011326, 0.98304, 161.45, -1.38684e-5, 1.65759e-5] },
  { t: 21.6, values: down(0) },
  { t: 21.7, values: [1.01021, 0.018252, -27.49, 4.876e-4, 1.02567, -66.935, 4.4725e-6, 2.09563e-5] },
];

/** Once it leans, for a single key as the camera tips over: a smooth path through this would swing long after it. */
const LEANS = {
  t: 21.3667,
  values: [0.96555, -0.30399, 81.338, -0.0023589, 0.89804, 195.016, -1.35609e-5, -3.798965e-4],
};

const short = (value: number) => Number(value.toPrecision(8));

function lightKeys(): LightKey[] {
  const path = smoothPath(LIGHT);
  return Array.from({ length: 104 }, (_, i) => {
    const t = short(0.8 + i / 5);
    return { t, rgb: path(t).map(short) };
  });
}

function wallKeys(): CameraKey[] {
  const path = smoothPath(WALL);
  return Array.from({ length: 16 }, (_, i) => {
    const t = Number((21.2 + i / 30).toFixed(4));
    return { t, h: [...(t === LEANS.t ? LEANS.values : path(t).map(short)), 1] };
  });
}

function write(name: string, data: unknown): void {
  const rows = Array.isArray(data)
    ? `[\n${data.map((row) => JSON.stringify(row)).join(",\n")}\n]`
    : JSON.stringify(data);
  writeFileSync(join(TARGET, name), `${rows}\n`);
}

mkdirSync(TARGET, { recursive: true });
write("camera.json", cameraKeys());
write("lighting.json", lightKeys());
write("exit-wall.json", wallKeys());
