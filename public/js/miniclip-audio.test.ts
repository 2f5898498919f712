import { expect, test } from "vitest";
import type { ReelPresentation } from "../../contract/feed";
import { createMiniclipAudio } from "./miniclip-audio";

type Told = Partial<Omit<ReelPresentation, "audio">> & {
  audio?: Partial<NonNullable<ReelPresentation["audio"]>>;
};

/** Where the music starts, in seconds, and where it stops, for these states one after the other. */
async function hear(states: readonly Told[], refused: string[] = []): Promise<(string | number)[]> {
  const done: (string | number)[] = [];
  const music = {
    currentTime: 0,
    volume: 1,
    load() {},
    pause: () => typeof done.at(-1) === "number" && done.push("pause"),
    async play() {
      const name = refused.shift();
      if (name) throw Object.assign(new Error("refused"), { name });
      done.push(music.currentTime);
    },
  };
  const update = createMiniclipAudio(music as unknown as HTMLAudioElement);
  for (const { audio, ...reel } of states) {
    const settings = { audioEnabled: true, audioUrl: "/sounds/miniclip", volume: 70, ...audio };
    update({ on: true, selective: false, id: 1, active: true, elapsedMs: 0, ...reel, audio: settings });
    await Promise.resolve();
  }
  return done;
}

const OFF: Told = { elapsedMs: 3000, audio: { audioEnabled: false } };
test.each<[string, Told[], (string | number)[]]>([
  ["runs on through the scenes", [{}, { elapsedMs: 4000 }, { elapsedMs: 9000 }], [0]],
  [
    "waits with the reel",
    [{}, { elapsedMs: 12_000, paused: true }, { elapsedMs: 12_500 }],
    [0, "pause", 12.5],
  ],
  [
    "comes back where the reel is, not where it was switched off",
    [{}, OFF, { elapsedMs: 8000 }],
    [0, "pause", 8],
  ],
  ["begins anew with the next reel", [{}, { elapsedMs: 9000 }, { id: 2 }], [0, "pause", 0]],
  ["ends with the reel", [{}, { active: false }, { active: false }], [0, "pause"]],
])("the music %s", async (_, states, done) => {
  expect(await hear(states)).toEqual(done);
});

test("music that the browser refused is tried again with the next state", async () => {
  expect(await hear([{}, { elapsedMs: 500 }], ["AbortError"])).toEqual([0.5]);
});
