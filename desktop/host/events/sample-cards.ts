// What the operator sees who calls a card up before any session runs. Nobody real is ever shown a penalty, a spin
// or a win that was not his.

import type { PitCard, ShownDriver } from "../../../contract/feed";
import type { CardContents } from "./card-content";

const DRIVER = {
  carIdx: -1,
  name: "Teodor Vasquin",
  firstName: "Teodor",
  lastName: "Vasquin",
  flairName: "Brazil",
  colors: { primary: "#37B6FF", secondary: "#37B6FF", tertiary: "#0A121A" },
  carNumber: "27",
} satisfies ShownDriver & { carNumber: string };

const time = (value: number) => ({ type: "time", value }) as const;
const delta = (value: number) => ({ type: "delta", value }) as const;

export const SAMPLE_CARDS: Readonly<CardContents> = Object.freeze<CardContents>({
  penalty: {
    ...DRIVER,
    explained: true,
    detail: { topLine: "Drive-through", bottomLine: "Penalty", text: "Speeding in the pit lane" },
  },
  fastestLap: { ...DRIVER, lapTime: 84.237 },
  offTrack: { ...DRIVER, incident: "offTrack", turn: "4" },
  drsEnable: {},
  lapsToGo: { text: "10 LAPS TO GO" },
  newRaceLeader: { ...DRIVER, number: DRIVER.carNumber },
  racewinner: { driver: DRIVER },
  last4laps: {
    endLap: 12,
    laps: [9, 10, 11, 12],
    rows: [
      {
        carIdx: -1,
        position: 1,
        surname: DRIVER.lastName,
        flairName: DRIVER.flairName,
        cells: [time(85.104), delta(-0.213), delta(-0.087), time(84.962)],
      },
      {
        carIdx: -1,
        position: 2,
        surname: "Marwick",
        flairName: "Scotland",
        cells: [delta(-0.146), time(85.233), time(84.998), delta(-0.311)],
      },
    ],
  },
  poleposition: {
    driver: DRIVER,
    lapTime: 72.051,
    sectors: [18.934, 33.989, 19.128],
    sectorStatuses: ["purple", "green", "yellow"],
    tyreLetter: "H",
  },
});

export const SAMPLE_PIT_CARD: Readonly<PitCard> = Object.freeze<PitCard>({
  id: "sample",
  slot: 0,
  position: 1,
  isCamTarget: false,
  colors: DRIVER.colors,
  name: DRIVER.lastName,
  flairName: DRIVER.flairName,
  phase: "final",
  pitLaneSeconds: 38.417,
  entryElapsedMs: 0,
});
