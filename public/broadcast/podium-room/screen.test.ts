import { afterEach, expect, test, vi } from "vitest";
import { CelebrationScreen } from "./screen";

afterEach(() => vi.unstubAllGlobals());

test("the television is painted once for each of its pictures, and anew for other names", () => {
  const written: string[] = [];
  const pen: unknown = new Proxy(
    {
      fillText: (text: string) => written.push(text),
      measureText: () => ({ width: 200 }),
      getImageData: () => ({ data: new Uint8Array(4 * 1536 * 160).fill(255) }),
      createRadialGradient: () => ({ addColorStop: () => {} }),
    },
    { get: (known, name) => Reflect.get(known, name) ?? (() => {}) },
  );
  vi.stubGlobal("document", { createElement: () => ({ getContext: () => pen }) });
  const screen = new CelebrationScreen(["Mira de Vries", "Juno"]);
  expect(screen.draw(5)).toMatchObject({ names: 1 });
  expect(written).toEqual(expect.arrayContaining(["MIRA ", "DE VRIES", " ", "JUNO"]));
  expect(screen.draw(5.001)).toBeUndefined();
  screen.setNames(["Ada Lind"]);
  expect(screen.draw(5)).toBeDefined();
  expect(written.at(-2)).toBe("LIND");
});
