// What every graphic's page does alike: it joins the feed, follows the race that is to be shown, takes its settings and its
// place in the region, says when it is on screen, and notes for replays what it shows.

import type {
  DerivedSettings,
  HostMessageKind,
  HostMessages,
  RegionConfigEntry,
} from "../../../contract/feed";
import type { RegionClientName } from "../../../contract/regions";
import { opacityIn } from "../common/graphic-settings";
import { connectWS, type FeedClient } from "../ws-client";
import { REGION_VISIBILITY, type RegionVisibility } from "./graphic";
import { followRace, momentOf, type RaceListener, type RaceSource } from "./race-source";

export interface GraphicParts {
  race: RaceListener;
  /** Hears of the live race while a replay is shown too. */
  liveRace?: RaceListener;
  /** The graphic's own messages, and others that it reads beside the race. */
  hears?: { [Kind in HostMessageKind]?: (payload: HostMessages[Kind]) => void };
  hasSound?: true;
  /** Its pages in the streaming software say what they show, too. */
  notesEverywhere?: true;
  /** How its region shows the graphic. */
  region?(visibility: RegionVisibility): void;
}

export interface GraphicPage extends Pick<RaceSource, "race" | "live">, Pick<FeedClient, "send"> {
  /** The host gives the region to graphics that are on screen. */
  reportActivity(isOnScreen: boolean): void;
  /** Whether there is a graphics card to draw with. */
  reportCard(isThere: boolean): void;
  /** For replays, which show it again at the same moment of the session. */
  sendCheckpoint(state: unknown): void;
}

/** This page shows over the game; otherwise it is a source in the streaming software. */
export const isGameTarget = new URLSearchParams(globalThis.location?.search).get("target") === "game";

export function openGraphic(client: RegionClientName, parts: GraphicParts): GraphicPage {
  // For style sheets that the streaming software adds to its source.
  document.documentElement.dataset["renderTarget"] = isGameTarget ? "game" : "obs";
  const source = followRace(client, parts.race, parts.liveRace);
  let reported: boolean | undefined;
  if (parts.region) {
    addEventListener(REGION_VISIBILITY, (event) =>
      parts.region?.((event as CustomEvent<RegionVisibility>).detail),
    );
  }
  const wsControl = connectWS({
    client,
    hasSound: parts.hasSound === true,
    onEvent(...event) {
      source.take(...event);
      const [kind, payload] = event;
      if (kind !== "Disconnected") parts.hears?.[kind]?.(payload as never);
    },
  });

  return {
    send: wsControl.send,
    get race() {
      return source.race;
    },
    get live() {
      return source.live;
    },
    reportActivity(isOnScreen) {
      if (isOnScreen === reported) return;
      reported = isOnScreen;
      wsControl.setOverlayActive(isOnScreen);
    },
    reportCard: wsControl.setCard,
    sendCheckpoint(state) {
      if (!(isGameTarget || parts.notesEverywhere) || !source.race.isLive) return;
      const { frame, positions } = source.live;
      // Not every graphic reads telemetry.
      const { sessionNum = positions?.meta.sessionNum, sessionTime = positions?.meta.sessionTime } =
        momentOf(frame);
      // A page that has just opened may have something to show before it knows when that is.
      if (sessionNum === undefined || sessionTime === undefined) return;
      const moment = { sessionNum: Number(sessionNum), sessionTime: Number(sessionTime) };
      wsControl.send("TimelinePresentation", { overlay: client, ...moment, state });
    },
  };
}

/** Cards lean on the edges of the picture to which the operator has put their region. */
export function leanOn(stage: HTMLElement, { alignX, alignY }: RegionConfigEntry): void {
  Object.assign(stage.dataset, { alignX, alignY });
}

/** For graphics that dim themselves. */
export function dim(stage: HTMLElement, settings: Partial<DerivedSettings>): void {
  const opacity = opacityIn(settings, isGameTarget);
  if (opacity !== undefined) stage.style.opacity = String(opacity);
}

/** The same for the whole page, under names by which style sheets that the streaming software adds can find it. */
export function dimPage(
  { visible, ...settings }: Partial<DerivedSettings>,
  names: { hidden: string; opacity: string },
): void {
  if (visible !== undefined) document.body.classList.toggle(names.hidden, !visible);
  const opacity = opacityIn(settings, isGameTarget);
  if (opacity !== undefined) document.documentElement.style.setProperty(names.opacity, String(opacity));
}
