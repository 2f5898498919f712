import { expect, test } from "vitest";
import type { ReplayTransitionState } from "../../../contract/feed";
import { createTransitionAudio } from "./audio";

type Told = Partial<Omit<ReplayTransitionState, "audio">> & {
  audio?: Partial<ReplayTransitionState["audio"]>;
};

/** What the page does with its sound for these states of one card. */
function hear(states: readonly (Told | undefined)[]): string[] {
  const done: string[] = [];
  const sound = {
    currentTime: 0,
    volume: 1,
    load: () => done.push("load"),
    pause: () => done.at(-1) === "play" && done.push("stop"),
    async play() {
      done.push("play");
    },
  };
  const play = createTransitionAudio(sound as unknown as HTMLAudioElement);
  for (const told of states) {
    if (!told) {
      play(undefined);
      continue;
    }
    const { audio, ...state } = told;
    const settings = {
      enabled: true,
      audioEnabled: true,
      audioUrl: "/sounds/replay",
      audioMode: "both",
      volume: 70,
    };
    const moment = { id: 1, active: true, phase: "enter", kind: "driver", enterAt: 1000, serverTime: 1000 };
    play({ ...moment, ...state, audio: { ...settings, ...audio } } as ReplayTransitionState);
  }
  return done;
}

const PREPARE: Told = { active: false, phase: "prepare" };
const EXIT: Told = { phase: "exiting", serverTime: 2000 };
test.each<[string, (Told | undefined)[], string[]]>([
  ["again after the host was away", [{}, undefined, {}], ["load", "play", "stop", "play"]],
  [
    "once, from the entry to the end",
    [PREPARE, {}, {}, EXIT, { active: false, phase: "release" }],
    ["load", "play", "stop"],
  ],
  ["not in a page that opens too late", [{ serverTime: 1300 }, { serverTime: 1000 }], ["load"]],
  ["not in a page that opens as the card leaves", [EXIT, {}], ["load"]],
  ["not for the way back, if only entries have one", [{ kind: "live", audio: { audioMode: "entry" } }], []],
  ["for the way back alone", [{ kind: "live", audio: { audioMode: "exit" } }], ["load", "play"]],
  [
    "off in the middle, and not on again",
    [{}, { audio: { audioEnabled: false } }, {}],
    ["load", "play", "stop"],
  ],
  [
    "again for the next card, from the same file",
    [{}, { active: false }, { id: 2 }],
    ["load", "play", "stop", "play"],
  ],
])("the sound of a card: %s", (_, states, done) => {
  expect(hear(states)).toEqual(done);
});
