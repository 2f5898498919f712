import { readFileSync } from "node:fs";
import { Matrix4, Vector3 } from "three";
import { expect, test } from "vitest";
import { projection } from "./projection";
import { type CameraKey, centeredLogoX, HEIGHT, projectPoint, sampleCamera, WIDTH } from "./timeline";

const keys: CameraKey[] = JSON.parse(readFileSync("public/broadcast/intro-1/assets/camera.json", "utf8"));

function seen(t: number, x: number, y: number, depth = 0): [x: number, y: number] {
  const matrix = projection(sampleCamera(keys, t), new Matrix4());
  const place = new Vector3(x, y, depth).applyMatrix4(matrix);
  return [((place.x + 1) * WIDTH) / 2, ((1 - place.y) * HEIGHT) / 2];
}

test("solids stand where the flat plane has them, and what lies deeper moves towards the middle", () => {
  for (const t of [0, 1.2, 2.1, 3.4, 3.8, 4.4]) {
    const flat = projectPoint(sampleCamera(keys, t), 300, 700);
    expect(seen(t, 300, 700)).toEqual(flat.map((each) => expect.closeTo(each, 4)));
  }
  expect(seen(2.1, 0, 0)).toEqual([expect.closeTo(0, 4), expect.closeTo(0, 4)]);
  expect(seen(2.1, 0, 0, 1560)).toEqual([expect.closeTo(401, 3), expect.closeTo(224.5, 3)]);
});

test("the logo keeps to the middle of the frame", () => {
  expect(centeredLogoX(sampleCamera(keys, 0.2))).toBeCloseTo(658.3, 1);
  for (const t of [0, 0.9, 3.9]) {
    const h = sampleCamera(keys, t);
    expect(projectPoint(h, centeredLogoX(h), 266.5)[0]).toBeCloseTo(WIDTH / 2);
  }
});
