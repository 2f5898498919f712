// A page of an evening: a stand-in that hears a true host, and answers it.

import type { HostMessageKind, HostMessages, PageMessages } from "../../contract/feed";
import { regionOf, type Target } from "../../contract/regions";
import { regionShowing } from "../../public/js/common/region-visibility";
import { afterUpdate } from "../../public/js/common/updates";
import { connectWS, type FeedEventArguments } from "../../public/js/ws-client";
import { type Graphic, openStandIn } from "./air-pages";
import type { HostAddress } from "./host";
import { openBrowserAt } from "./page-socket";

type Host = Pick<HostAddress, "origin">;
export type EveningPage = ReturnType<typeof openEveningPage>;

const HEADLINES: { readonly [Kind in HostMessageKind]?: (show: HostMessages[Kind]) => string | undefined } = {
  ChampionshipShow: ({ round, featured }) => `after round ${round} ${featured?.name} leads`,
  PointsByRoundShow: ({ rounds }) => `${rounds!.filter(({ isPending }) => !isPending).length} driven`,
  RaceResultsShow: ({ title, featured }) => `${title}: ${featured?.name}`,
  RaceWinnerShow: ({ driver }) => driver!.name,
  PolePositionShow: ({ driver }) => driver!.name,
  PodiumShow: ({ drivers }) => drivers!.map(({ name }) => name).join(", "),
};

const addressOf = ({ origin }: Host, target: Target) => `${origin}/left.html?target=${target}`;

/** The page that holds the others. */
export function openRegionPage(host: Host, loadAnew: () => void) {
  openBrowserAt(addressOf(host, "obs"));
  return connectWS({ client: "region-app", onReady: afterUpdate(loadAnew) });
}

export function openEveningPage(host: Host, item: Graphic, target: Target = "obs") {
  openBrowserAt(addressOf(host, target));
  const client = regionOf(item) === "top" ? "information" : item;
  let headline = "";
  let isByHand = false;
  const page = openStandIn(item, target, {
    activity: (_, said) =>
      void feed.send("OverlayActivity", said as PageMessages["OverlayActivity"], { retain: true }),
    prepared(_, { eventId, lastsMs }) {
      const report = { source: "preview", totalMs: 1, leftMs: lastsMs };
      if (item === "intro") feed.send("IntroTiming", { report } as never);
      else feed.send("PodiumPrepared", { eventId, error: null, timing: {} } as never);
    },
  });

  function hear(...[kind, data]: FeedEventArguments): void {
    if (kind === "Disconnected") {
      page.isListed = false;
      page.replay(null);
      page.hear("SessionRestart", {});
    } else if (kind === "RegionState") {
      const { regions } = data;
      page.isListed = regionShowing(regions[page.region!], item)?.visible === true;
      isByHand = regions[page.region!].manual.includes(item);
    } else if (kind === "HighlightSnapshot") page.replay({ isOnAir: page.isListed });
    else if (kind === "HighlightSnapshotEnd") page.replay(null);
    else if (kind === "InformationDisplay") {
      if (!data.displays[item as "penalty"]?._playback) page.hear(kind, data);
    } else {
      const headlineOf = HEADLINES[kind] as ((show: object) => string) | undefined;
      if ((data as { active?: boolean }).active) headline = headlineOf?.(data) ?? "";
      page.hear(kind, data);
    }
  }
  let lacksFiles = false;
  const feed = connectWS({
    client,
    onEvent: (...event) => (lacksFiles && event[0] !== "Disconnected") || hear(...event),
  });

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
    /** The host has the files of another version by now, and what this page has yet to load is gone. */
    outdate() {
      lacksFiles = true;
    },
    close: feed.close,
  };
}
