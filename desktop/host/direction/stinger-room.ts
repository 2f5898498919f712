// Shows the cards between live picture and replay on the pages of the fullscreen region, for whoever changes the picture.

import type { Configuration } from "../../../contract/configuration";
import type { ReplayTransitionState } from "../../../contract/feed";
import { TARGETS, type Target } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { inHandwriting, namesOnCard } from "../../../public/js/common/drivers";
import { splitDriverName } from "../../../public/js/driver-format-core";
import { carPicture, driversOf } from "../drivers";
import type { KeyMoment } from "../events/key-moment";
import type { Feed, Page } from "../feed/feed";
import { isPageOf } from "../feed/readers";
import { serverTime } from "../feed/server-time";
import { isOn } from "../regions/item-settings";
import { logoOf } from "../server/logos";
import { soundAddress } from "../server/sounds";
import {
  beginStinger,
  isOnScreen,
  mayPictureChange,
  STINGER_TIMES,
  type Stinger,
  type StingerEvent,
  stepStinger,
  takeOver,
} from "./stinger";

export type StingerCard =
  /** `name`: of whoever drove the car then. Teams change drivers. */
  | { kind: "driver"; carIdx: number; name?: string }
  | { kind: "start" | "live" | "cut" }
  | { kind: "lap"; lap: number };

/** Over the way to a moment; without cars, it is about the one on camera. */
export function cardToMoment({ type, cars: [car] }: KeyMoment, onCamera: number): StingerCard {
  if (type === "START") return { kind: "start" };
  return { kind: "driver", carIdx: car?.carIdx ?? onCamera, name: car?.name ?? "" };
}

export interface StingerRoom {
  /** Resolves with the card's id once the picture may change: beneath the card, or without one if none can be shown. */
  cover(card: StingerCard): Promise<number>;
  /** Resolves once the graphics, too, belong to the new picture: `changeMs` after every page has heard of it. */
  settled(changeMs: number): Promise<void>;
  /** The new picture is there. Resolves as the card begins to leave, or with false if there is none. */
  uncover(id: number): Promise<boolean>;
  /** Takes the card away at once. */
  drop(id: number): void;
  stop(): void;
}

export interface StingerRoomParts {
  feed: Feed;
  config(): Configuration;
  session(): SessionInfoRecord;
  /** A film or a full-screen table hides the picture there, and with it whatever changes. */
  isCovered(target: Target): boolean;
}

const STEP_MS = 10;

/** On a busy PC, pages still show the old picture's graphics for a while. One that hangs must not hold the card. */
const PAGES_LATE_MS = 1000;

const SILENT: ReplayTransitionState["audio"] = {
  enabled: false,
  audioEnabled: false,
  audioUrl: "",
  audioMode: "entry",
  volume: 0,
};

type Content = Pick<ReplayTransitionState, "imageUrl" | "lap" | "driver" | "audio">;

export function createStingerRoom({ feed, config, session, isCovered }: StingerRoomParts): StingerRoom {
  const stages = new Map<number, Page>();
  /** Sources that no scene shows, and tabs behind others. They hear of each card and join it once they are seen. */
  const hiddenStages = new Set<number>();
  /** Never more than one: the next card takes the place of one on screen, and any other one is dropped. */
  let stinger: Stinger | undefined;
  let content: Content | undefined;
  let audience: readonly Page["target"][] = [];
  let waiting: { id: number; isOver(stinger: Stinger): boolean; resolve(): void }[] = [];
  let lastId = 0;
  let timer: ReturnType<typeof setInterval> | undefined;

  function cover(card: StingerCard): Promise<number> {
    const next = contentOf(card);
    const isWanted = next !== undefined && (card.kind !== "lap" || config().highlights.enabled);
    const begin = stinger && isWanted && isOnScreen(stinger) ? takeOver : beginStinger;
    if (stinger && begin === beginStinger) drop(stinger.id);
    clearInterval(timer);
    const id = ++lastId;
    content = next;
    audience = TARGETS.filter((target) => isWanted && isOn("replay", target, config()) && !isCovered(target));
    const isAwaited = (page: Page) => isMeant(page) && !hiddenStages.has(page.id);
    const pages = [...stages.values()].filter(isAwaited).map((page) => page.id);
    stinger = begin(id, card.kind, pages, serverTime());
    tell();
    const covered = until(id, (now) => mayPictureChange(now, serverTime()));
    timer = setInterval(happen, STEP_MS, { kind: "time" });
    happen({ kind: "time" });
    return covered.then(() => id);
  }

  function happen(event: StingerEvent): void {
    if (!stinger) return;
    const { phase } = stinger;
    const next = stepStinger(stinger, event, serverTime());
    stinger = next;
    if (next.phase !== phase) tell();
    // Each is asked once: the clock moves on, and whoever gave two answers would never hear that his wait is over.
    const over = waiting.filter(({ id, isOver }) => id !== next.id || isOver(next));
    waiting = waiting.filter((each) => !over.includes(each));
    if (next.phase === "release") {
      clearInterval(timer);
      stinger = undefined;
    }
    for (const { resolve } of over) resolve();
  }

  async function until(id: number, isOver: (stinger: Stinger) => boolean): Promise<void> {
    if (stinger?.id === id) await new Promise<void>((resolve) => waiting.push({ id, isOver, resolve }));
  }

  function drop(id: number): void {
    if (stinger?.id === id) happen({ kind: "dropped" });
  }

  const isMeant = ({ id, target }: Page) => stages.has(id) && audience.includes(target);

  function tell(isAddressed = isMeant): void {
    if (!stinger || !content) return;
    const { id, kind, phase, enterAt, exitAt } = stinger;
    const { coversMs, holdMs, durationMs } = STINGER_TIMES[kind];
    const moment = {
      id,
      active: isOnScreen(stinger),
      phase,
      kind,
      durationMs,
      coversMs,
      holdMs,
      enterAt,
      exitAt,
      serverTime: serverTime(),
    };
    const loud: ReplayTransitionState = { ...moment, ...content };
    const muted: ReplayTransitionState = { ...loud, audio: { ...loud.audio, volume: 0 } };
    feed.send("ReplayTransitionState", ({ sounds }) => (sounds?.includes("cut") ? loud : muted), isAddressed);
  }

  /** Nothing for a driver whom the session does not list. */
  function contentOf(card: StingerCard): Content | undefined {
    if (card.kind === "lap") {
      const { enabled, audioEnabled, volume } = config().highlights;
      const audioUrl = soundAddress(config(), "highlights");
      return { lap: card.lap, audio: { enabled, audioEnabled, audioUrl, audioMode: "entry", volume } };
    }
    // From one scene to the next there is music already, or the race to hear.
    if (card.kind === "cut") return { audio: SILENT };
    const { enabled, audioEnabled, audioMode, volume } = config().replay;
    const audio = { enabled, audioEnabled, audioUrl: soundAddress(config(), "replay"), audioMode, volume };
    if (card.kind !== "driver") return { imageUrl: logoOf(session().WeekendInfo), audio };
    const driver = driversOf(session()).get(card.carIdx);
    if (!driver) return undefined;
    const { first, last } = splitDriverName(card.name || driver.name);
    const [firstName, surname] = namesOnCard(first, last, driver.carNumber);
    return {
      imageUrl: carPicture(card.carIdx, session()),
      driver: { firstName: inHandwriting(firstName), surname },
      audio,
    };
  }

  feed.on("ReplayTransitionReady", ({ id, error, covers }, page) => {
    if (hiddenStages.has(page.id)) return;
    if (covers) happen({ kind: "pageCovers", page: page.id, id });
    else happen({ kind: "pageReady", page: page.id, id, failed: error !== undefined });
  });
  feed.onGreeted((page) => {
    if (!isPageOf("fullscreen", page)) return;
    stages.set(page.id, page);
    // It joins in the middle.
    tell((other) => other.id === page.id && isMeant(other));
  });
  feed.on("OverlayActivity", ({ hidden }, { id }) => {
    if (!hidden) hiddenStages.delete(id);
    else if (stages.has(id)) {
      hiddenStages.add(id);
      happen({ kind: "pageGone", page: id });
    }
  });
  feed.onGone(({ id }) => {
    hiddenStages.delete(id);
    if (stages.delete(id)) happen({ kind: "pageGone", page: id });
  });

  return {
    cover,
    async settled(changeMs) {
      await feed.caughtUp(PAGES_LATE_MS);
      await new Promise((resolve) => setTimeout(resolve, changeMs));
    },
    async uncover(id) {
      const leaving = until(id, ({ phase }) => phase === "exiting" || phase === "release");
      if (stinger?.id === id) happen({ kind: "pictureChanged" });
      await leaving;
      return stinger?.id === id && stinger.phase === "exiting";
    },
    drop,
    stop() {
      if (stinger) drop(stinger.id);
    },
  };
}
