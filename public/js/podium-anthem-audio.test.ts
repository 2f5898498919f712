import { expect, test } from "vitest";
import { type AnthemOptions, anthemEnvelope, PodiumAnthemAudio } from "./podium-anthem-audio";

const SRC = "/podium/anthems/br.mp3";

/** A sound card whose clock we turn by hand, and what was asked of it. */
function soundCard({ duration = 60, state = "running" } = {}) {
  const calls: string[] = [];
  const gain = () => ({
    connect: (next: unknown) => next,
    disconnect() {},
    gain: {
      value: 0,
      cancelScheduledValues() {},
      setTargetAtTime: (value: number) => calls.push(`volume ${value}`),
      setValueAtTime: (value: number, at: number) => calls.push(`${value} at ${at}`),
      linearRampToValueAtTime: (value: number, at: number) => calls.push(`to ${value} at ${at}`),
    },
  });
  const context = {
    currentTime: 100,
    state,
    destination: {},
    createGain: gain,
    createBufferSource: () => ({
      playbackRate: { value: 1 },
      loop: false,
      onended: null,
      connect: (next: unknown) => next,
      disconnect() {},
      start: (at: number, from: number) => calls.push(`start at ${at} from ${from}`),
      stop: (at?: number) => calls.push(at === undefined ? "stop" : `stop at ${at}`),
    }),
    decodeAudioData: async () => ({ duration }),
    resume: () => new Promise(() => {}),
    close: async () => {},
  };
  return { context, calls };
}

async function player(card: ReturnType<typeof soundCard>, more: Partial<AnthemOptions> = {}) {
  const statuses: string[] = [];
  const audio = new PodiumAnthemAudio({
    start: 7,
    end: 54,
    contextFactory: () => card.context as unknown as AudioContext,
    fetcher: async () => new Response(new ArrayBuffer(8)),
    onStatus: ({ status }) => statuses.push(status),
    ...more,
  });
  await audio.prepare({ src: SRC });
  return { audio, statuses };
}

test("the anthem swells for a second, and fades for one", () => {
  const gains = [-1, 0, 0.5, 20, 46.5, 47].map((offset) => anthemEnvelope(offset, 47));
  expect(gains).toEqual([0, 0, 0.5, 1, 0.5, 0]);
});

test.each([
  [
    "waits for its moment",
    { time: 2 },
    "scheduled",
    ["0 at 100", "0 at 105", "to 1 at 106", "1 at 151", "to 0 at 152", "start at 105 from 0", "stop at 152"],
  ],
  [
    "is joined in the middle",
    { time: 27 },
    "playing",
    [
      "0 at 100",
      "0 at 100",
      "to 1 at 100.025",
      "1 at 126",
      "to 0 at 127",
      "start at 100 from 20",
      "stop at 127",
    ],
  ],
  ["has ended with the ceremony", { time: 54 }, "ended", []],
  ["is paused with the ceremony", { time: 27, playing: false }, "paused", []],
])("the anthem %s", async (_, clock, status, asked) => {
  const card = soundCard();
  const { audio, statuses } = await player(card);
  audio.sync({ playing: true, ...clock });
  expect(statuses.at(-1)).toBe(status);
  expect(card.calls).toEqual(asked);
});

test("a clock that is nearly right is left alone, and a jump is followed", async () => {
  const card = soundCard();
  const { audio } = await player(card);
  audio.sync({ time: 10, playing: true });
  card.context.currentTime += 5;
  audio.sync({ time: 15.1, playing: true });
  expect(audio.starts).toBe(1);
  audio.sync({ time: 20, playing: true });
  expect(audio.starts).toBe(2);
  expect(audio.diagnostics).toMatchObject({ active: true, offset: 13, gain: 0.6, src: SRC });
});

test("only the newest recording counts, and none after the end", async () => {
  const { audio, statuses } = await player(soundCard());
  const [overtaken, newest] = [audio.prepare({ src: "/old.mp3" }), audio.prepare({ src: SRC })];
  await Promise.all([overtaken, newest]);
  expect(statuses).toEqual(["loading", "ready", "loading", "loading", "ready"]);
  const late = audio.prepare({ src: SRC });
  audio.dispose();
  await late;
  expect(statuses.at(-1)).toBe("loading");
});

test("where sound is forbidden, the browser's silence is taken for a no", async () => {
  const { audio } = await player(soundCard({ state: "suspended" }));
  await expect(audio.unlock()).rejects.toThrow("não permitiu");
});
