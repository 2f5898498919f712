import { afterEach, expect, test, vi } from "vitest";
import { drawWithin } from "./logos";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["red on the winner's red board", [200, 20, 10], "#dc1c08", true],
  ["red on a black board", [200, 20, 10], "#15141b", false],
  ["white on the winner's red board", [255, 255, 255], "#dc1c08", false],
])("a logo has a ground of its own where it would be lost: %s", (_, color, ground, hasOwn) => {
  const data = new Uint8ClampedArray(4 * 64 * 64).map((_, i) => color[i % 4] ?? 255);
  const fill = vi.fn();
  const pen: unknown = new Proxy(
    { fill, getImageData: () => ({ data }) },
    { get: (known, name) => Reflect.get(known, name) ?? (() => {}) },
  );
  vi.stubGlobal("document", { createElement: () => ({ getContext: () => pen }) });
  const place = { width: 410, height: 280, x: 256, y: 232 };
  drawWithin(pen as never, { width: 600, height: 200 } as never, place, ground);
  expect(fill).toHaveBeenCalledTimes(hasOwn ? 1 : 0);
});
