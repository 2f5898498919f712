// A page of an evening: a stand-in that hears a true host, and answers it.

import { WebSocket } from "ws";
import { FEED_PATH, type HostMessageKind, type HostMessages } from "../../contract/feed";
import { regionOf, type Target } from "../../contract/regions";
import { regionShowing } from "../../public/js/common/region-visibility";
import { type Graphic, openStandIn } from "./air-pages";
import type { HostAddress } from "./host";

export type EveningPage = ReturnType<typeof openEveningPage>;

const HEADLINES: { readonly [Kind in HostMessageKind]?: (show: HostMessages[Kind]) => string | undefined } = {
  ChampionshipShow: ({ round, featured }) => `after round ${round} ${featured?.name} leads`,
  PointsByRoundShow: ({ rounds }) => `${rounds!.filter(({ isPending }) => !isPending).length} driven`,
  RaceResultsShow: ({ title, featured }) => `${title}: ${featured?.name}`,
  RaceWinnerShow: ({ driver }) => driver!.name,
  PolePositionShow: ({ driver }) => driver!.name,
  PodiumShow: ({ drivers }) => drivers!.map(({ name }) => name).join(", "),
};

/** Nobody reads the others, which are long and many. */
const IS_READ =
  /^\{"event":"(Ping|RegionState|InformationDisplay|HighlightSnapshotEnd|SessionRestart|\w+(Show|Preview))"/;
const IS_REPLAYED = /^\{"event":"HighlightSnapshot"/;
const LONGEST_KIND = 50;

export function openEveningPage(host: HostAddress, item: Graphic, target: Target = "obs") {
  const client = regionOf(item) === "top" ? "information" : item;
  const socket = new WebSocket(host.origin.replace("http", "ws") + FEED_PATH, { origin: host.origin });
  const send = (message: object) => socket.send(JSON.stringify(message));
  let headline = "";
  let isByHand = false;
  const page = openStandIn(item, target, {
    activity: (_, said) => send({ event: "OverlayActivity", ...said }),
    prepared(_, { eventId, lastsMs }) {
      const report = { source: "preview", totalMs: 1, leftMs: lastsMs };
      if (item === "intro") send({ event: "IntroTiming", report });
      else send({ event: "PodiumPrepared", eventId, error: null, timing: {} });
    },
  });

  function hear(kind: HostMessageKind, data: never): void {
    if (kind === "Ping") send({ event: "Pong", data: { ts: Date.now(), client } });
    else if (kind === "RegionState") {
      const { regions } = data as HostMessages[typeof kind];
      page.isListed = regionShowing(regions[page.region!], item)?.visible === true;
      isByHand = regions[page.region!].manual.includes(item);
    } else if (kind === "HighlightSnapshotEnd") page.replay(null);
    else if (kind === "InformationDisplay") {
      const { displays } = data as HostMessages[typeof kind];
      if (!displays[item as "penalty"]?._playback) page.hear(kind, data);
    } else {
      const headlineOf = HEADLINES[kind] as ((show: object) => string) | undefined;
      if ((data as { active: boolean }).active) headline = headlineOf?.(data) ?? "";
      page.hear(kind, data);
    }
  }
  socket.on("message", (bytes: Buffer) => {
    const beginning = bytes.toString("latin1", 0, LONGEST_KIND);
    if (IS_REPLAYED.test(beginning)) page.replay({ isOnAir: page.isListed });
    if (!IS_READ.test(beginning)) return;
    const { event, data } = JSON.parse(bytes.toString());
    hear(event, data as never);
  });
  socket.on("open", () => send({ event: "ClientReady", data: { client, target, path: "/left.html" } }));

  return {
    page,
    /** What viewers read there first. */
    get headline() {
      return headline;
    },
    /** The operator has called it up. */
    get isByHand() {
      return isByHand;
    },
    opened: new Promise((resolve) => socket.once("open", resolve)),
    close: () => socket.close(),
  };
}
