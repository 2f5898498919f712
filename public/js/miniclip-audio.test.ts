import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ReelPresentation } from "../../contract/feed";
import { createMiniclipAudio } from "./miniclip-audio";

type Told = Partial<Omit<ReelPresentation, "audio">> & {
  audio?: Partial<NonNullable<ReelPresentation["audio"]>>;
};

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** A file of 178 seconds, and what is done with it. */
function openMusic(refused: string[] = []) {
  const done: (string | number)[] = [];
  const music = {
    currentTime: 0,
    duration: 178,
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
  const tell = ({ audio, ...reel }: Told) => {
    const settings = { audioEnabled: true, audioUrl: "/sounds/miniclip", volume: 70, ...audio };
    update({ on: true, selective: false, id: 1, active: true, elapsedMs: 0, ...reel, audio: settings });
  };
  return { music, done, tell };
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
  [
    "stays over in a reel that is longer",
    [{ elapsedMs: 170_000 }, { elapsedMs: 180_000, paused: true }, { elapsedMs: 188_000 }],
    [170, "pause"],
  ],
  ["begins anew with the next reel", [{}, { elapsedMs: 9000 }, { id: 2 }], [0, "pause", 0]],
  ["ends with the reel", [{}, { active: false }, { active: false }], [0, "pause"]],
])("the music %s", async (_, states, done) => {
  const { tell, done: heard } = openMusic();
  for (const state of states) {
    tell(state);
    await vi.advanceTimersByTimeAsync(0);
  }
  vi.advanceTimersByTime(1000);
  expect(heard).toEqual(done);
});

test("music that the browser refused is tried again with the next state", async () => {
  const { tell, done } = openMusic(["AbortError"]);
  tell({});
  await vi.advanceTimersByTimeAsync(0);
  tell({ elapsedMs: 500 });
  expect(done).toEqual([0.5]);
});
