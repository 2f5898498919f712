// All circuits that are described. A new file in tracks/ is enough to add one.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { CircuitDescription } from "./track-description";

export async function loadCircuits(): Promise<CircuitDescription[]> {
  const names = readdirSync(join("workshop", "tracks")).map((file) => file.replace(".ts", ""));
  const files = await Promise.all(names.sort().map((name) => import(`./tracks/${name}.ts`)));
  return files.map((file) => file.default);
}
