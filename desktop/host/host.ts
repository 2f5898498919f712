// Puts the rooms of the house together. A frame's road goes from top to bottom: simulator, timing, regions, feed, pages.

import { BRIDGE_PATH } from "../../contract/bridge";
import type { Configuration } from "../../contract/configuration";
import { FEED_PATH, type RegionStateRecord } from "../../contract/feed";
import { REGION_ITEMS, REGIONS, type Target } from "../../contract/regions";
import { createBridge } from "./bridge/bridge";
import { languageState } from "./bridge/language";
import { createOperations, type RegionActions } from "./bridge/operations";
import { changeSection } from "./configuration/changes";
import { openConfigurationStore } from "./configuration/store";
import { createFeed } from "./feed/feed";
import { createPositionsPace } from "./feed/positions-pace";
import { SETTINGS_KINDS, settingsMessage } from "./feed/settings-messages";

import { regionConfig, showsPlayerClassOnly } from "./regions/region-config";
import { createPanelAccess } from "./server/panel-access";
import { createRoutes } from "./server/routes";
import { LOOPBACK, startServer } from "./server/server";
import { createSounds } from "./server/sounds";
import { createLiveSession } from "./simulator/live-session";
import type { Simulator } from "./simulator/simulator";
import { createTiming } from "./timing/timing";

export interface HostOptions {
  port: number;
  simulator: Simulator;
  programFolder: string;
  /** The operator's settings, media and records. */
  dataFolder: string;
  version: string;
  log(line: string): void;
}

export interface Host {
  panelAddress: string;
  stop(): Promise<void>;
}

export async function startHost(options: HostOptions): Promise<Host> {
  const { simulator, programFolder, dataFolder, log } = options;

  const store = await openConfigurationStore(dataFolder, log);
  const session = createLiveSession();
  const timing = createTiming();
  const feed = createFeed({
    classOf: (region) => (showsPlayerClassOnly(store.config, region) ? session.playerClassId : undefined),
    log,
  });
  const isTimeForPositions = createPositionsPace();

  const access = createPanelAccess();
  const sounds = createSounds(programFolder, dataFolder, () => store.config);
  const operations = createOperations({
    store,
    feed,
    sounds,
    regions: NO_REGIONS,
    session: () => session.record,
    isConnected: () => simulator.connected,
    onLanguageChange: () => bridge.notify("i18n.onChange", languageState(store.language)),
    port: () => server.port,
    version: options.version,
  });
  const bridge = createBridge(operations, access.hasToken, log);
  const server = await startServer({
    port: options.port,
    answer: createRoutes({ programFolder, dataFolder, access, sounds }),
    sockets: { [FEED_PATH]: feed, [BRIDGE_PATH]: bridge },
    log,
  });

  feed.keep("OverlaysHiddenState", () => ({ on: false }));
  feed.keep("MiniclipPresentation", () => ({ on: false, selective: false }));
  feed.keep("RegionConfig", ({ target }) => regionConfig(store.config, target));
  feed.keep("RegionState", ({ target }) => everythingVisible(store.config, target));
  for (const kind of SETTINGS_KINDS) {
    feed.keep(kind, ({ target }) => settingsMessage(kind, store.config, target));
  }
  feed.keep("TowerMode", () => ({ mode: store.config.standings.towerMode }));
  feed.keep("SessionInfo", () => session.record);
  feed.keep("LivePositions", ({ carClassId }) =>
    carClassId === undefined ? timing.positions() : timing.positionsOfClass(carClassId),
  );

  feed.on("ClientLog", ({ msg }, page) => log(`[${page.client}] ${msg}`));

  store.onChange((config) => {
    bridge.notify("onConfigChange", config);
    feed.refresh("RegionConfig", "RegionState", ...SETTINGS_KINDS);
  });

  simulator.start({
    onFrame(frame) {
      const turn = session.take(frame);
      if (turn === "restarted") {
        timing.reset();
        feed.startSession();
      } else if (frame.sessionText !== undefined) feed.refresh("SessionInfo");
      // The tower leaves a mode that was chosen by hand when another session begins.
      if (turn !== "same")
        store.change((config) => changeSection(config, "standings", { towerMode: "normal" }));

      timing.step(frame.telemetry, session.record);
      feed.sendTelemetry(frame.telemetry);
      if (isTimeForPositions(timing.positions())) feed.refresh("LivePositions");
    },
    onConnection: (connected) => bridge.notify("onSDKStatus", connected),
  });

  return {
    panelAddress: access.pageAddress(`http://${LOOPBACK}:${server.port}`),
    async stop() {
      simulator.stop();
      feed.stop();
      await server.stop();
      await store.close();
    },
  };
}

const NO_REGIONS: RegionActions = {
  showNow: () => ({ ok: false, code: "show.notAvailable" }),
  setPlayback: () => ({ ok: false, code: "notAvailable" }),
  playback: () => ({ ok: true, regions: {} }),
};

/** Stands in until the regions decide. */
function everythingVisible(config: Configuration, target: Target): RegionStateRecord {
  const regions = REGIONS.map((region) => {
    const visible = REGION_ITEMS[region].filter((item) => config.regions[region].items[item]?.[target]);
    return [region, { status: "open", visible, manual: [], enabled: {} }];
  });
  return { regions: Object.fromEntries(regions), enabled: {} };
}
