// A host in the middle of a full race, for the page's test, its pictures and its measuring: 64 cars in two classes.

import type { BridgeOperations, Refusal } from "../../contract/bridge";
import type { DirectorDriver, DirectorSnapshot, RaceMoment } from "../../contract/director";
import type { PanelText } from "../../contract/panel-text";
import { CAMERA_GROUPS } from "../../desktop/host/simulator/weekend/television";

const CARS = 64;
const LAP_S = 92;
const CLASSES = [
  { carClassId: 4, carClassName: "GTP", carClassColor: 0xffda59 },
  { carClassId: 7, carClassName: "GT3", carClassColor: 0x33ceff },
];
const NAMES = [
  "Hannah Eichenlaub",
  "Matteo Brancaleone",
  "Zoë Vandenberghe",
  "João Pedro Figueiredo",
  "Li Wei",
  "Aleksander Wojciechowski",
  "Siobhán Ní Mhurchú",
  "Iñaki Etxeberria",
  "Bo Ek",
  "Tomáš Dvořák",
];
const TYPES = ["OVERTAKE", "INCIDENT", "OVERTAKE", "OVERTAKE", "YELLOW", "OVERTAKE", "RESTART"] as const;
const TEXTS: Record<string, string> = {
  OVERTAKE: "pass",
  INCIDENT: "spin",
  YELLOW: "yellow",
  RESTART: "restart",
  START: "start",
};

export function raceSnapshot(time: number, momentCount = 250): DirectorSnapshot {
  const drivers = Array.from({ length: CARS }, (_, place) => driverAt(place, time));
  return {
    sessionKey: "7/2",
    sourceIdentity: "7/live",
    available: true,
    locked: false,
    connected: true,
    unavailableReason: null,
    trackName: "Autodromo Nazionale Monza",
    trackId: 239,
    monitor: {
      sessionType: "Race",
      sessionName: "RACE",
      sessionTime: time,
      frozen: false,
      lapsTotal: 0,
      remaining: 5400 - time,
      airTemp: 23.6,
      trackTemp: 34.2,
      windSpeed: 2.8,
      hazards: {
        active: true,
        explicitYellow: false,
        hazards: [{ carIdx: 20, lapDistPct: drivers[20]!.lapDistPct, isSudden: true, since: time - 4 }],
      },
    },
    replay: { onAir: false, speed: 1, sessionTime: time, camCarIdx: 3, camGroupNumber: 11 },
    drivers,
    cameras: CAMERA_GROUPS.map((GroupName, index) => ({ GroupNum: index + 1, GroupName })),
    cameraCatalog: [...CAMERA_GROUPS, "LF Susp", "RR Susp"],
    auto: { active: false, mode: "manual", playback: { active: false }, history: [], queued: 0 },
    moments: Array.from({ length: momentCount }, (_, index) => momentAt(index)).reverse(),
  };
}

function driverAt(place: number, time: number): DirectorDriver {
  const inClass = place < 24 ? place : place - 24;
  const interval = inClass === 0 ? undefined : 0.3 + ((place * 7) % 11) * 0.45;
  const gap = inClass === 0 ? undefined : inClass * 2.4 + Math.sin(time / 9 + place) * 0.6;
  const progress = (time - place * 2.4 + 400) / LAP_S;
  return {
    ...CLASSES[place < 24 ? 0 : 1]!,
    carIdx: (place * 5 + 3) % CARS,
    carNumber: String((place * 37) % 199),
    name: NAMES[place % NAMES.length]!,
    carName: "Prototype",
    license: `${"ABCDR"[place % 5]} ${(1 + (place % 4) * 0.93).toFixed(2)}`,
    licenseColor: [0x0153db, 0x00c702, 0xfeec04, 0xfc8a27, 0xfc0706][place % 5]!,
    iRating: 5200 - place * 61,
    position: place + 1,
    classPosition: inClass + 1,
    lap: Math.floor(progress),
    lapDistPct: progress % 1,
    gap,
    interval,
    lapsBehind: place > 58 ? 1 : 0,
    lastLapTime: LAP_S + 0.4 + (place % 9) * 0.137,
    bestLapTime: LAP_S + (place % 9 === 2 ? 0.674 : 0.05 + place * 0.031),
    isInPit: place === 12 || place === 40,
    isOffTrack: place === 20,
    isFinished: false,
    isOut: place === 63,
  };
}

function momentAt(index: number): RaceMoment {
  const type = index === 0 ? "START" : TYPES[index % TYPES.length]!;
  const driverName = NAMES[index % NAMES.length]!;
  const detail: PanelText = {
    code: `highlights.clip.${TEXTS[type]}`,
    params: { driver: driverName, other: NAMES[(index + 3) % NAMES.length]!, place: (index % 20) + 1 },
  };
  return {
    id: `moment${index}`,
    type,
    sessionTime: 12 + index * 14,
    preRoll: type === "OVERTAKE" ? 7 : 5,
    detail,
    carNumber: String((index * 37) % 199),
    driverName,
    camera: "TV1",
    sourceIdentity: "7/live",
  };
}

/** Whoever a moment is about. */
const MOMENT_CAR = 8;

export type DirectorStandIn = ReturnType<typeof createDirectorStandIn>;

/** Takes commands as the simulator would, a moment later. */
export function createDirectorStandIn(change: (snapshot: DirectorSnapshot) => void = () => {}) {
  const start = Date.now();
  const picture = { onAir: false, behind: 0, speed: 1, carIdx: 3, group: 11 };
  const calls: unknown[][] = [];
  let refusal: Refusal | undefined;
  const operations: Partial<BridgeOperations> = {
    directorConsole() {
      const time = 3600 + (Date.now() - start) / 1000;
      const snapshot = raceSnapshot(time);
      const { onAir, speed, behind, carIdx, group } = picture;
      const sessionTime = time - behind;
      snapshot.replay = { onAir, speed, sessionTime, camCarIdx: carIdx, camGroupNumber: group };
      change(snapshot);
      return { ok: true, ...snapshot };
    },
    directorCommand({ action, carIdx, cameraGroupName, seconds = 0, speed }) {
      if (action === "cut") {
        Object.assign(picture, { carIdx, group: CAMERA_GROUPS.indexOf(cameraGroupName) + 1 });
      }
      if (action === "replay")
        Object.assign(picture, { onAir: true, behind: picture.behind + seconds, speed: 1 });
      if (action === "event") Object.assign(picture, { onAir: true, carIdx: MOMENT_CAR });
      if (action === "live") Object.assign(picture, { onAir: false, behind: 0, speed: 1 });
      if (action === "pause") Object.assign(picture, { onAir: true, speed: 0 });
      if (action === "speed") picture.speed = speed;
      return { ok: true };
    },
  };
  /** Undefined for what the real host has to answer. */
  function answer(operation: string, given: unknown[]): unknown {
    const own = operations[operation as keyof BridgeOperations] as
      | ((...given: unknown[]) => unknown)
      | undefined;
    if (own && operation !== "directorConsole") calls.push([operation, ...given]);
    return own && (refusal ?? own(...given));
  }
  return {
    answer,
    /** What the page has asked for, without its many questions. */
    calls,
    /** From now on, or until it is called without a reason. */
    refuse(code?: string) {
      refusal = code === undefined ? undefined : { ok: false, code };
    },
  };
}
