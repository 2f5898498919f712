// Renders the race that lies behind all pictures of the graphics: node workshop/run.mjs workshop/footage.ts [draft]
// Debian's packages: apt-get install blender python3-numpy python3-scipy
// It takes a quarter of an hour on eight cores, and a draft half a minute. The draft goes into shots. Afterwards,
// `npm run shots -- on-air` takes the README's picture anew.
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";

const isDraft = process.argv.includes("draft");
const [step, size, samples] = isDraft ? ["0.014", "640x360", "12"] : ["0.012", "1920x1080", "44"];
const picture = resolve(isDraft ? "shots/race.jpg" : "workshop/footage/race.jpg");
const steps = mkdtempSync(join(tmpdir(), "tarvel-footage-"));
// Blender then finds numpy where Debian's Python has it.
const env = {
  ...process.env,
  CARS_STEPS: steps,
  FOOTAGE: picture,
  PYTHONPATH: "/usr/lib/python3/dist-packages",
  PYTHONDONTWRITEBYTECODE: "1",
};

mkdirSync("shots", { recursive: true });
try {
  execFileSync("/usr/bin/python3", ["workshop/cars/gt_body.py", step], { env, stdio: "inherit" });
  const blender = ["-b", "--factory-startup", "--python-use-system-env", "--python-exit-code", "1"];
  const job = ["gt", "race", "base", size, samples];
  execFileSync("blender", [...blender, "-P", "workshop/footage/race.py", "--", ...job], {
    env,
    stdio: "inherit",
  });
  console.log(picture);
} finally {
  rmSync(steps, { recursive: true, force: true });
}
