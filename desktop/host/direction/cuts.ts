// Changes of the picture that are done only once frames show them. Where the picture jumps in time, a card covers it.

import type { HostAnswer } from "../../../contract/bridge";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { driversOf } from "../drivers";
import { refuse } from "../refusal";
import type { TapeMoment } from "../simulator/tape";
import type { ReplayControls } from "./desk";
import type { StingerCard, StingerRoom } from "./stinger-room";

export interface Cuts {
  cut(shot: CarShot): Promise<HostAnswer>;
  /** To another moment of the tape, which runs on from there: as fast as the race, unless told otherwise. */
  jump(
    moment: TapeMoment,
    shot: CarShot | undefined,
    card?: StingerCard,
    speed?: number,
  ): Promise<HostAnswer>;
  setSpeed(speed: number): Promise<HostAnswer>;
  /** `onBack`: the picture is live, and the card still covers it. */
  returnToLive(shot?: CarShot, card?: StingerCard, onBack?: () => void): Promise<HostAnswer>;
}

export interface CarShot {
  carIdx: number;
  /** The name of a camera group. */
  group: string;
}

export interface CutParts {
  controls: ReplayControls;
  stingers: Pick<StingerRoom, "cover" | "settled" | "uncover" | "drop">;
  session(): SessionInfoRecord;
}

/** By then every graphic of the old picture has left, and those of the new one stand. */
export const GRAPHICS_CHANGE_MS = 600;

export function createCuts({ controls, stingers, session }: CutParts): Cuts {
  async function cut({ carIdx, group }: CarShot): Promise<HostAnswer> {
    const car = driversOf(session()).get(carIdx)?.carNumber;
    if (car === undefined) return refuse("director.unknownCar");
    return named(await controls.pointCamera({ car, groupName: group }), "director.cameraStayed");
  }

  async function setSpeed(speed: number): Promise<HostAnswer> {
    return named(await controls.setSpeed(speed), "director.speedStayed");
  }

  /** Whatever became of the picture, no card stays over it. */
  async function beneath(
    card: StingerCard | undefined,
    change: () => Promise<HostAnswer>,
  ): Promise<HostAnswer> {
    if (!card) return change();
    const id = await stingers.cover(card);
    let isLeaving = false;
    try {
      const answer = await change();
      // Graphics come and go with the picture, and nobody is to see them do it.
      if (answer.ok) await stingers.settled(GRAPHICS_CHANGE_MS);
      if (answer.ok) isLeaving = await stingers.uncover(id);
      return answer;
    } finally {
      if (!isLeaving) stingers.drop(id);
    }
  }

  return {
    cut,
    setSpeed,
    jump: ({ sessionNum, sessionTime }, shot, card, speed = 1) =>
      beneath(card, async () => {
        const sessionTimeMs = Math.round(Math.max(0, sessionTime) * 1000);
        const landed = controls.seek({ sessionNum, sessionTimeMs });
        const answers = await Promise.all([
          landed.then((answer) => named(answer, "director.replayStayed")),
          setSpeed(speed),
          shot ? cut(shot) : OK,
        ]);
        return answers.find(({ ok }) => !ok) ?? OK;
      }),
    returnToLive: (shot, card, onBack = () => {}) =>
      beneath(card, async () => {
        const live = await controls.returnToLive();
        if (!live.ok) return named(live, "director.notLive");
        const answer = shot ? await cut(shot) : OK;
        onBack();
        return answer;
      }),
  };
}

const OK: HostAnswer = Object.freeze({ ok: true });

/** The desk only says that nothing happened; whoever pressed a button wants to know what did not. */
function named(answer: HostAnswer, code: string): HostAnswer {
  return !answer.ok && answer.code === "replay.notReached" ? refuse(code) : answer;
}
