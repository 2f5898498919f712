// What an operator sets before an evening, and changes meanwhile. That is always about the graphic that comes last, so that no other
// one waits for it.

import type { OperationName } from "../../contract/bridge";
import { BLOCKING_ITEMS, type Target } from "../../contract/regions";
import { DURATION as PODIUM_S } from "../../public/broadcast/podium-cinematic/timeline";
import type { Graphic } from "./air-pages";

export interface Wishes {
  /** What comes by itself in a race, in its order. */
  opening: readonly Graphic[];
  closing: readonly Graphic[];
  /** Each is set to follow the one before it, and not all of them the winner's card. */
  areChained: boolean;
  /** What shows over the game too, and what of that not in the stream. */
  overGame?: readonly Graphic[];
  offStream?: readonly Graphic[];
}

/** How the last one is set from some moment on. */
export interface LastOne {
  readonly item: Graphic;
  readonly comes: boolean;
  readonly lastsS: number;
}

/** As it is set, or as long as the film is. */
export const LASTS_S: Partial<Record<Graphic, number>> = {
  intro: 12,
  podium: PODIUM_S,
  pointsbyround: 15,
  raceresults: 20,
  championship: 15,
  racewinner: 8,
  poleposition: 21,
  penalty: 6,
};

/** The film has no length before its pages say so, and doesn't begin if it might be cut. */
export const LONGEST_INTRO_S = 60;

type Ask = (operation: OperationName, ...given: unknown[]) => Promise<unknown>;

const SECTIONS = {
  raceresults: "setRaceResultsConfig",
  championship: "setChampionshipConfig",
  podium: "setPodiumConfig",
} as const satisfies Partial<Record<Graphic, OperationName>>;
const LONG_S = 30;

export function outputsOf(item: Graphic, { overGame = [], offStream = [] }: Wishes): Record<Target, boolean> {
  return { game: overGame.includes(item), obs: !offStream.includes(item) };
}

/** Results that follow the winner's card follow that of the pole, too. */
export function hasResultsOfQualifying({ closing, areChained }: Wishes): boolean {
  return areChained ? closing[0] === "raceresults" : closing.includes("raceresults");
}

function comesBehind(startAfter: Graphic | "", item: Graphic): object {
  const isInQualifying = item === "intro" || (item === "raceresults" && startAfter === "racewinner");
  const sessionFilter = { PRACTICE: item === "intro", QUALIFY: isInQualifying, RACE: true };
  return { autoStartSession: true, sessionFilter, startAfter };
}

export function settingsFor(wishes: Wishes): object {
  const { opening, closing, areChained } = wishes;
  const lengths = Object.entries(LASTS_S).map(([item, showDuration]) => [item, { showDuration }]);
  const settings: Record<string, object> = Object.fromEntries(lengths);
  const set = (item: Graphic, startAfter: Graphic | "") => {
    settings[item] = { ...settings[item], ...comesBehind(startAfter, item) };
  };
  for (const [at, item] of opening.entries()) set(item, opening[at - 1] ?? "");
  for (const [at, item] of closing.entries()) set(item, (areChained && closing[at - 1]) || "racewinner");
  const outputs = (items: readonly Graphic[]) => ({
    items: Object.fromEntries(items.map((item) => [item, outputsOf(item, wishes)])),
  });
  return {
    ...settings,
    regions: {
      fullscreen: outputs(BLOCKING_ITEMS),
      right: outputs(["racewinner"]),
      top: outputs(["penalty"]),
      bottom: outputs(["poleposition"]),
    },
  };
}

export function settingsOfLast(wishes: Wishes, ask: Ask) {
  const { closing, areChained } = wishes;
  const item = (closing.at(-1) ?? "raceresults") as keyof typeof SECTIONS;
  const startAfter = (areChained && closing.at(-2)) || "racewinner";
  let isOn = true;
  let isWanted = closing.length > 0;
  let lastsS = LASTS_S[item]!;
  const change = (patch: object) => ask(SECTIONS[item], patch);
  const showOn = (outputs: object) => ask("setRegionItemOutputs", "fullscreen", item, outputs);

  return {
    now: (): LastOne => ({ item, comes: isOn && isWanted, lastsS }),
    /** The ceremony is as long as it is. */
    async stretch(isLong: boolean) {
      if (item === "podium") return;
      lastsS = isLong ? LONG_S : LASTS_S[item]!;
      await change({ showDuration: lastsS });
    },
    async want(isIt: boolean) {
      isWanted = isIt;
      await change(isIt ? comesBehind(startAfter, item) : { autoStartSession: false, startAfter: "" });
    },
    async switchOn(isIt: boolean) {
      isOn = isIt;
      await showOn(isIt ? outputsOf(item, wishes) : { game: false, obs: false });
    },
  };
}
