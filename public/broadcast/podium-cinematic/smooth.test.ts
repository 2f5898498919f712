import { type BufferAttribute, SphereGeometry, Vector3 } from "three";
import { expect, test } from "vitest";
import { smoothGeometry } from "./smooth";

test("a rough ball is smoothed once, and neither shrinks nor tears where its texture is cut", () => {
  const ball = new SphereGeometry(1, 24, 16);
  const position = ball.getAttribute("position") as BufferAttribute;
  const point = new Vector3();
  for (let i = 0; i < position.count; i++) {
    point.fromBufferAttribute(position, i);
    point.multiplyScalar(1 + 0.03 * Math.sin(40 * point.x) * Math.sin(40 * point.y));
    position.setXYZ(i, ...point.toArray());
  }
  const sizes = () =>
    Array.from({ length: position.count }, (_, i) => point.fromBufferAttribute(position, i).length());
  const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value) / values.length;
  const roughness = (values: readonly number[]) =>
    mean(values.map((value) => Math.abs(value - mean(values))));
  const before = sizes();

  expect(smoothGeometry(ball)).toBe(true);
  const after = sizes();
  expect(roughness(after)).toBeLessThan(0.5 * roughness(before));
  expect(mean(after)).toBeCloseTo(mean(before), 1);
  for (let row = 0; row <= 16; row++) {
    const [first, last] = [25 * row, 25 * row + 24];
    for (const name of ["position", "normal"]) {
      const attribute = ball.getAttribute(name);
      const [one, other] = [first, last].map((i) => new Vector3().fromBufferAttribute(attribute, i));
      expect(one!.distanceTo(other!), `${name}, row ${row}`).toBeLessThan(1e-6);
    }
  }

  expect(smoothGeometry(ball)).toBe(false);
  expect(sizes()).toEqual(after);
});
