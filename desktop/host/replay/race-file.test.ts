import { existsSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { createRaceFile } from "./race-file";

const folder = mkdtempSync(join(tmpdir(), "tarvel-race-file-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** A host whose only memory is a list of words. */
function openHost(complain: (reason: string) => void = (reason) => expect.fail(reason), recover = () => {}) {
  let words: object[] = [];
  const file = createRaceFile({
    folder,
    mark: () => ({ eventId: 1, sessionNum: 0, sessionTime: 0, wallMs: 0 }),
    followers: {},
    saveEveryMs: 20,
    recover,
    complain,
    memories: {
      words: {
        parts: () => words.map((word) => [word, 0] as const) as [object, number][],
        takeUp: (parts) => {
          words = parts.map(([word]) => word);
        },
      },
    },
  });
  return {
    ...file,
    see: (word: string) => words.push({ word }),
    seen: () => words.map((one) => (one as { word: string }).word),
  };
}

test("a race that takes the place of another one has nothing of it", async () => {
  const first = openHost();
  await first.open("alone-523", () => true);
  first.see("yesterday");
  await first.close();

  const host = openHost();
  // The driver left this one at once.
  await host.open("alone-18", () => true);
  host.see("a moment ago");
  await host.open("alone-523", () => false);
  expect(host.seen()).toEqual([]);
  host.see("today");
  expect(existsSync(join(folder, "alone-18.race"))).toBe(true);
  await host.close();

  const again = openHost();
  await again.open("alone-523", () => true);
  expect(again.seen()).toEqual(["today"]);
  await again.close();
});

test("what a full disk does not take is told once, and kept as soon as there is room", async () => {
  const [complain, recover] = [vi.fn(), vi.fn()];
  const host = openHost(complain, recover);
  const path = join(folder, "alone-7.race");
  mkdirSync(path);
  await host.open("alone-7", () => true);
  for (let word = 0; word < 200; word++) host.see(`word ${word}`);
  await expect.poll(() => complain.mock.calls.length).toBe(1);
  await new Promise((resolve) => setTimeout(resolve, 100));
  rmSync(path, { recursive: true });
  await expect.poll(() => recover.mock.calls.length).toBe(1);
  await host.close();
  expect(complain).toHaveBeenCalledOnce();

  const again = openHost();
  await again.open("alone-7", () => true);
  expect(again.seen()).toEqual(host.seen());
  await again.close();
});
