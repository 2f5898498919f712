/*
 * Reads the real figures from the assets and checks, for both crowd bodies, that `findArms` gives
 * all corners of a hand's triangle the same arm, and that the two arms get about equally many
 * triangles.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { PeopleFile } from "../podium-sequence/assets";
import { findArms } from "./crowd-material";
import { readShapes } from "./shapes";

const file = readFileSync("public/broadcast/podium-3d/assets/people.bin");
/**
 * Copied, since a Node buffer may be a window onto a larger block of memory, whose `.buffer` would
 * hold more than the file.
 */
const { standing } = readShapes<PeopleFile>(Uint8Array.from(file).buffer);

// Clapping hands meet, and some fingers lie on the other's side. Lifted with the wrong arm they would stretch across the crowd.
test.each(["crowdDetailed", "crowdSimple"] as const)("in %s every hand belongs to one arm", (name) => {
  const body = standing[name];
  const [position, part] = [body.getAttribute("position"), body.getAttribute("part")];
  const arms = findArms(body);
  const sides = [0, 0];
  const { array } = body.index!;
  for (let i = 0; i < array.length; i += 3) {
    const corners = [array[i]!, array[i + 1]!, array[i + 2]!];
    // Only triangles that lie wholly in part 3 and below 1.45 are counted.
    if (!corners.every((corner) => part.getX(corner) === 3 && position.getY(corner) < 1.45)) continue;
    const [side] = corners.map((corner) => arms.getX(corner));
    expect(corners.map((corner) => arms.getX(corner))).toEqual([side, side, side]);
    sides[side! > 0 ? 0 : 1]!++;
  }
  expect(sides[0]).toBeGreaterThan(0);
  // The fixed 3 leaves some room where the hands have few triangles.
  expect(Math.abs(sides[0]! - sides[1]!)).toBeLessThan(0.1 * sides[0]! + 3);
});
