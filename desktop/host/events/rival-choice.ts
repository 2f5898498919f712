// Whom the last four laps compare a car with, when the operator steps through the running order.

import type { ShortcutName } from "../shortcuts/shortcut";
import { type CardContents, cardContent } from "./card-content";
import type { NewsRules } from "./news";
import type { NewsroomParts } from "./newsroom";
import { rivalOf } from "./official-laps";

export interface RivalChoice {
  /** Changes the card that stands; without one, it is for the next. */
  step(way: ShortcutName): void;
  /** It holds until the camera leaves the car. */
  chosen(): NewsRules["chosenRival"];
}

const ITEM = "last4laps";
const REGION = "bottom";

export function createRivalChoice({ schedule, raceLog, session, viewOf }: NewsroomParts): RivalChoice {
  let choice: NewsRules["chosenRival"];
  /** On a card that the operator steps through, one driver stays, though the camera may cut to the other. */
  let staying: { card: string; carIdx: number } | undefined;

  function chosen(): NewsRules["chosenRival"] {
    if (choice?.carIdx !== viewOf(REGION).live.meta.camCarIdx) choice = undefined;
    return choice;
  }

  return {
    chosen,
    step(way) {
      const { live, carClassId } = viewOf(REGION);
      const { sessionNum, sessionTime: at, camCarIdx } = live.meta;
      const showing = schedule.regions.showings.find(({ item }) => item === ITEM);
      const card = showing?.content as CardContents[typeof ITEM] | undefined;
      const compared = card?.rows?.map((row) => row.carIdx) ?? [
        camCarIdx,
        chosen()?.rivalCarIdx ?? rivalOf(camCarIdx, live),
      ];
      const stays = staying?.card === showing?.id ? staying?.carIdx : camCarIdx;
      const carIdx = compared.find((one) => one === stays) ?? compared[0];
      const rival = compared.find((one) => one !== carIdx);
      if (carIdx === undefined || rival === undefined) return;

      const others = live.positions.filter((car) => !car.isOut && car.carIdx !== carIdx);
      const from = others.findIndex((car) => car.carIdx === rival);
      const stride = way === "next" ? 1 : -1;
      const inTurn = others
        .slice(1)
        .map((_, steps) => others.at((from + stride * (steps + 1)) % others.length)!.carIdx);
      if (!showing || !card?.endLap) {
        choice = inTurn[0] === undefined ? undefined : { carIdx, rivalCarIdx: inTurn[0] };
        return;
      }
      const laps = raceLog.of(sessionNum, carClassId)?.laps ?? new Map();
      for (const rivalCarIdx of inTurn) {
        const news = { kind: ITEM, at, carIdx, rivalCarIdx, endLap: card.endLap } as const;
        const content = cardContent(news, { session: session(), live, laps });
        if (!content) continue;
        staying = { card: showing.id, carIdx };
        schedule.happen({ kind: "newContent", item: ITEM, content });
        return;
      }
    },
  };
}
