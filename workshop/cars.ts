// Models and renders the racing cars that the host paints: node workshop/run.mjs workshop/cars.ts [draft] [kind or view …]
// Debian's packages: apt-get install blender python3-numpy python3-scipy
// All of it takes half an hour on eight cores. A draft takes minutes, is grainy and goes into shots/cars. Pictures to judge
// by lie there too.
import { execFile, execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { CAR_KINDS, CAR_VIEWS, type CarKind, type CarView } from "../public/js/common/car-picture";
import { setLettering } from "./cars/lettering";
import { checkGround, paintSheet } from "./cars/sheets";

interface Quality {
  /** Metres between the points of a body. */
  step: number;
  size: Record<CarView, [width: number, height: number]>;
  samples: { base: number; paint: number; shadow: number };
}

const FULL: Quality = {
  step: 0.0075,
  size: { front: [1440, 630], podium: [1016, 720] },
  samples: { base: 96, paint: 48, shadow: 16 },
};
const DRAFT: Quality = {
  step: 0.014,
  size: { front: [720, 315], podium: [508, 360] },
  samples: { base: 24, paint: 16, shadow: 8 },
};

const asked = process.argv.slice(2);
const isDraft = asked.includes("draft");
const { step, size, samples } = isDraft ? DRAFT : FULL;
const kinds = wanted(CAR_KINDS);
const views = wanted(CAR_VIEWS);
const scripts = "workshop/cars";
const pictures = "shots/cars";
const layers = isDraft ? pictures : "assets/cars";
const steps = mkdtempSync(join(tmpdir(), "tarvel-cars-"));
const run = promisify(execFile);
const python = "/usr/bin/python3";
// Blender then finds numpy where Debian's Python has it.
const environment = {
  ...process.env,
  CARS_STEPS: steps,
  PYTHONPATH: "/usr/lib/python3/dist-packages",
  PYTHONDONTWRITEBYTECODE: "1",
};

requirePackages();
mkdirSync(pictures, { recursive: true });
try {
  await setLettering(scripts, join(layers, "digits.png"));
  for (const kind of kinds) await make(kind);
} finally {
  rmSync(steps, { recursive: true, force: true });
}

async function make(kind: CarKind): Promise<void> {
  const body = `${kind.replaceAll("-", "_")}_body.py`;
  await run(python, [join(scripts, body), String(step)], { env: environment });
  for (const view of views) {
    await render(kind, view, "base", samples.base);
    await render(kind, view, "paint", samples.paint);
    if (view === "front") await render(kind, view, "shadow", samples.shadow);
    await run(python, [join(scripts, "pack.py"), kind, view, layers], { env: environment });
    if (view === "podium") await checkGround(layers, kind);
    await paintSheet(layers, kind, view, pictures);
    console.log(`${kind}, ${view}: done`);
  }
}

async function render(kind: CarKind, view: CarView, layer: string, sampleCount: number): Promise<void> {
  const job = [kind, view, layer, size[view].join("x"), String(sampleCount)];
  const blender = ["-b", "--factory-startup", "--python-use-system-env", "--python-exit-code", "1"];
  await run("blender", [...blender, "-P", join(scripts, "render.py"), "--", ...job], {
    env: environment,
    maxBuffer: 2 ** 26,
  }).catch(({ stdout, stderr }) => {
    throw new Error(`Blender could not draw ${job.join(" ")}:\n${`${stdout}${stderr}`.slice(-3000)}`);
  });
}

/** Those that were named, or all. */
function wanted<Name extends string>(names: readonly Name[]): readonly Name[] {
  const named = names.filter((name) => asked.includes(name));
  return named.length ? named : names;
}

function requirePackages(): void {
  try {
    execFileSync("blender", ["--version"], { stdio: "ignore" });
    execFileSync(python, ["-c", "import numpy, scipy"], { stdio: "ignore" });
  } catch {
    console.error("Install what draws the cars first: apt-get install blender python3-numpy python3-scipy");
    process.exit(1);
  }
}
