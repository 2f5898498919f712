// Whom the last four laps compare a car with, when the operator steps through the running order.

import type { LivePositionsRecord } from "../../../contract/positions";
import { takesPart } from "../../../public/js/common/places";
import type { ShortcutName } from "../shortcuts/shortcut";
import { type CardContents, cardContent } from "./card-content";
import type { NewsroomParts } from "./card-feed";
import { rivalOf } from "./last-four-laps";
import type { NewsRules } from "./news";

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

  /** The car that stays, and the one that it is compared with now: on the card, or else on the next one. */
  function comparedNow(card: StandingCard | undefined): (number | undefined)[] {
    const { live } = viewOf(REGION);
    const { camCarIdx } = live.meta;
    const both = card?.rows?.map(({ carIdx }) => carIdx) ?? [
      camCarIdx,
      chosen()?.rivalCarIdx ?? rivalOf(camCarIdx, live),
    ];
    const stays = staying?.card === card?.id ? staying?.carIdx : camCarIdx;
    const carIdx = both.find((one) => one === stays) ?? both[0];
    return [carIdx, both.find((one) => one !== carIdx)];
  }

  /** Compares the car with the first of these that has driven the same laps. */
  function changeCard({ id, endLap = 0 }: StandingCard, carIdx: number, rivals: readonly number[]): void {
    const { live, carClassId } = viewOf(REGION);
    const { sessionNum, sessionTime: at } = live.meta;
    const laps = raceLog.of(sessionNum, carClassId)?.laps ?? new Map();
    for (const rivalCarIdx of rivals) {
      const news = { kind: ITEM, at, carIdx, rivalCarIdx, endLap } as const;
      const content = cardContent(news, { session: session(), live, laps });
      if (!content) continue;
      staying = { card: id, carIdx };
      schedule.happen({ kind: "newContent", item: ITEM, content });
      return;
    }
  }

  return {
    chosen,
    step(way) {
      const showing = schedule.regions.showings.find(({ item }) => item === ITEM);
      const card = showing && { id: showing.id, ...(showing.content as CardContents[typeof ITEM]) };
      const [carIdx, rival] = comparedNow(card);
      if (carIdx === undefined || rival === undefined) return;
      const rivals = rivalsInTurn(carIdx, rival, way, viewOf(REGION).live);
      if (card?.endLap) changeCard(card, carIdx, rivals);
      else choice = rivals[0] === undefined ? undefined : { carIdx, rivalCarIdx: rivals[0] };
    },
  };
}

type StandingCard = CardContents[typeof ITEM] & { id: string };

/** All others of the running order, from the rival on. */
function rivalsInTurn(carIdx: number, rival: number, way: ShortcutName, live: LivePositionsRecord): number[] {
  const others = live.positions.filter((car) => takesPart(car) && car.carIdx !== carIdx);
  const from = others.findIndex((car) => car.carIdx === rival);
  const stride = way === "next" ? 1 : -1;
  return others.slice(1).map((_, steps) => others.at((from + stride * (steps + 1)) % others.length)!.carIdx);
}
