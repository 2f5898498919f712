// Writes the camera's path over the title: node workshop/run.mjs workshop/intro/opening-camera.ts
import { mkdirSync, writeFileSync } from "node:fs";
import { HEIGHT, WIDTH } from "../../public/broadcast/intro/plane";
import { smoothstep } from "../../public/js/scene/numbers";
import { type PathRow, sampleRows, smoothPath } from "./smooth-path";

const TARGET = "public/broadcast/intro-1/assets";
const KEYS = { count: 128, rate: 30 };

/** The whole plane, nearer or farther, and turned a little about its middle. */
function plane(scale: number, tiltX = 0, tiltY = 0): number[] {
  const [x, y] = [WIDTH / 2, HEIGHT / 2];
  const depth = 1 - tiltX * x - tiltY * y;
  const rows = [
    scale + x * tiltX,
    x * tiltY,
    x * depth - scale * x,
    y * tiltX,
    scale + y * tiltY,
    y * depth - scale * y,
    tiltX,
    tiltY,
    depth,
  ];
  return rows.map((value) => value / depth);
}

/** Once the sign stands, it goes on moving away, so that the picture never freezes. */
const LEAVING = 0.0292;
const drift = plane(1 - LEAVING).map((value, i) => value - plane(1)[i]!);
const rest = plane(1).map(() => 0);

const path: PathRow[] = [
  { t: 0.3, values: [1.825153, 0, -399.54908, 0, 1.807229, -12.626506, 0, 0, 1], speed: rest },
  { t: 1.2, values: plane(1.16) },
  { t: 2.1, values: plane(1), speed: drift },
  { t: 3.3, values: plane(1 - LEAVING * 1.2), speed: drift },
  {
    t: 127 / 30,
    values: [0.735142, -0.71779, 211.615341, -0.001371, -0.320761, 387.671417, -1.08e-6, -0.000896, 1],
    speed: rest,
  },
];

const straight = smoothPath(path);
/** The sign swings into place, so that the letters show their sides as they arrive. */
const SWINGS = { from: 22 / 30, most: 1.2, until: 2.1 };

function swinging(t: number): number[] {
  const share = smoothstep(SWINGS.from, SWINGS.most, t) * (1 - smoothstep(SWINGS.most, SWINGS.until, t));
  const turned = plane(1, 5e-5 * share, -4.2e-5 * share);
  const h = straight(t);
  const values = h.map((_, i) =>
    [0, 1, 2].reduce((sum, k) => sum + turned[i - (i % 3) + k]! * h[3 * k + (i % 3)]!, 0),
  );
  return values.map((value) => value / values[8]!);
}

mkdirSync(TARGET, { recursive: true });
const keys = sampleRows(swinging, KEYS.count, KEYS.rate).map(({ t, values }) => ({
  t: Number(t.toFixed(4)),
  h: values.map((value) => Number(value.toPrecision(9))),
}));
writeFileSync(`${TARGET}/camera.json`, `[\n${keys.map((key) => JSON.stringify(key)).join(",\n")}\n]\n`);
