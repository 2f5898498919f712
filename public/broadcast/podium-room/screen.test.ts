import { PerspectiveCamera, Vector3 } from "three";
import { afterEach, expect, test, vi } from "vitest";
import { rigAt } from "../podium-cinematic/shots";
import { TELEVISION } from "./furniture";
import { CelebrationScreen } from "./screen";

afterEach(() => vi.unstubAllGlobals());

/** What is written on the canvas, and how much narrower than usual. */
function watchPen({ textWidth = 200 } = {}) {
  const seen = { written: [] as string[], squeeze: 1 };
  const pen: unknown = new Proxy(
    {
      fillText: (text: string) => seen.written.push(text),
      scale: (across: number) => (seen.squeeze = across),
      measureText: () => ({ width: textWidth }),
      getImageData: () => ({ data: new Uint8Array(4 * 1536 * 160).fill(255) }),
      createRadialGradient: () => ({ addColorStop: () => {} }),
    },
    { get: (known, name) => Reflect.get(known, name) ?? (() => {}) },
  );
  vi.stubGlobal("document", { createElement: () => ({ getContext: () => pen }) });
  return seen;
}

test("the television is painted once for each of its pictures, and anew for other names", () => {
  const { written } = watchPen();
  const screen = new CelebrationScreen(["Mira de Vries", "Juno"]);
  expect(screen.draw(5)).toMatchObject({ names: 1 });
  expect(written).toEqual(expect.arrayContaining(["MIRA ", "DE VRIES", " ", "JUNO"]));
  expect(screen.draw(5.001)).toBeUndefined();
  screen.setNames(["Ada Lind"]);
  expect(screen.draw(5)).toBeDefined();
  expect(written.at(-2)).toBe("LIND");
});

test("the longest name is still whole when the camera has come closest", () => {
  const textWidth = 2000;
  const seen = watchPen({ textWidth });
  new CelebrationScreen(["Mira de Vries"]).draw(5);
  const { position, target, fov } = rigAt("room-screen", 1);
  const camera = new PerspectiveCamera(fov!, 16 / 9);
  camera.position.set(...position!);
  camera.lookAt(...target!);
  camera.updateMatrixWorld();
  const { x, y, width } = TELEVISION;
  const half = (seen.squeeze * textWidth * width) / 1536;
  for (const end of [x - half, x + half]) {
    expect(Math.abs(new Vector3(end, y, -2.225).project(camera).x)).toBeLessThan(1);
  }
});
