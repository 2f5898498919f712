/*
 * Runs the card memory against a fake renderer, with fetches and rests written to one shared log,
 * so that their order can be checked.
 */
import type { Texture, WebGLRenderer } from "three";
import { expect, test, vi } from "vitest";
import { createCardMemory, type Holding } from "./card-memory";

const log: string[] = [];
const renderer = {
  initTexture: ({ name }: Texture) => void log.push(name),
} as unknown as WebGLRenderer;
const part = (name: string, ...sizes: number[]): Holding => ({
  textures: sizes.map(
    (size) => ({ name: `${name}${size}`, image: { width: size, height: size } }) as Texture,
  ),
  rest: () => void log.push(`${name} rests`),
});

test("of a film, the card holds the part that shows and the next one, whose largest picture comes first", async () => {
  vi.useFakeTimers();
  const [opening, globe, circuit] = [part("opening", 1), part("globe", 1, 4), part("circuit", 1, 2, 8)];
  const memory = createCardMemory(renderer);
  await memory.hold([opening!, globe!]);
  // The sort is stable: of the two one-texel pictures, that of the earlier part stays first.
  expect(log.splice(0)).toEqual(["globe4", "opening1", "globe1"]);

  const following = memory.hold([globe!, circuit!], true);
  // Not awaited yet: resting and the first fetch happen before the first pause.
  expect(log.splice(0)).toEqual(["opening rests", "circuit8"]);
  // Past the first pause of 50 ms, short of the second at 100, so circuit1 still waits.
  await vi.advanceTimersByTimeAsync(60);
  expect(log.splice(0)).toEqual(["circuit2"]);
  // The film is taken off in the middle: nothing more is fetched for it.
  await memory.hold([]);
  // Ends the pending pause, without which the overtaken call could never notice the newer one and
  // return.
  await vi.runAllTimersAsync();
  await following;
  expect(log).toEqual(["globe rests", "circuit rests"]);
  vi.useRealTimers();
});
