// Puts the rooms of the house together. A frame's road goes from top to bottom: simulator, timing, regions, feed, pages.

import { BRIDGE_PATH, MIRROR_NOTICES } from "../../contract/bridge";
import { FEED_PATH, MIRROR_PATH } from "../../contract/feed";
import type { Region } from "../../contract/regions";
import type { Telemetry } from "../../contract/telemetry";
import { createBridge } from "./bridge/bridge";
import { languageState } from "./bridge/language";
import { createOperations } from "./bridge/operations";
import { changeSection } from "./configuration/changes";
import { openConfigurationStore } from "./configuration/store";
import { createFeed } from "./feed/feed";
import { createPositionsPace } from "./feed/positions-pace";
import { SETTINGS_KINDS, settingsMessage } from "./feed/settings-messages";
import { regionConfig, showsPlayerClassOnly } from "./regions/region-config";
import { createSchedule } from "./regions/schedule";
import { createReplay } from "./replay/replay";
import { createPanelAccess } from "./server/panel-access";
import { createRoutes } from "./server/routes";
import { LOOPBACK, startServer } from "./server/server";
import { createSounds } from "./server/sounds";
import { createListenerProcess } from "./shortcuts/listener-process";
import type { ListenerKind } from "./shortcuts/messages";
import { createShortcuts, haveSameShortcuts } from "./shortcuts/shortcuts";
import { createLiveSession } from "./simulator/live-session";
import type { Simulator } from "./simulator/simulator";
import { createTiming } from "./timing/timing";
import { arrangeWindows } from "./windows/arrangement";
import { readChatFonts, sampleMessages } from "./windows/chat-page";
import { createMirrors } from "./windows/mirrors";
import { NO_OUTSIDE_BROWSER, type OutsideBrowser } from "./windows/outside/outside-browser";
import { NO_WINDOWS, type Windows } from "./windows/windows";

export interface HostOptions {
  port: number;
  simulator: Simulator;
  /** Without them the graphics show in the stream alone. */
  windows?: Windows;
  /** Draws the pages of others. */
  outsideBrowser?: OutsideBrowser;
  /** Where the chat comes from, if not from the service itself. */
  chatService?: string;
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
  const { windows = NO_WINDOWS, outsideBrowser = NO_OUTSIDE_BROWSER } = options;

  const store = await openConfigurationStore(dataFolder, log);
  const session = createLiveSession();
  const timing = createTiming();
  const classOf = (region: Region) =>
    showsPlayerClassOnly(store.config, region) ? session.playerClassId : undefined;
  const feed = createFeed({ classOf, log });
  const replay = createReplay();
  const schedule = createSchedule(feed, () => ({
    config: store.config,
    hasCars: timing.positions().positions.length > 0,
    isReplayBlank: replay.isBlank,
  }));
  const isTimeForPositions = createPositionsPace();

  const access = createPanelAccess();
  const sounds = createSounds(programFolder, dataFolder, () => store.config);
  const listenTo = (kind: ListenerKind) =>
    createListenerProcess({
      programFolder,
      kind,
      onPress: (driver) => log(`No graphic compares drivers yet, so there is no ${driver} one to choose.`),
      log,
    });
  const shortcuts = createShortcuts(listenTo("keyboard"), listenTo("wheels"));
  const mirrors = createMirrors({
    browser: outsideBrowser,
    chatService: options.chatService,
    chatFonts: await readChatFonts(programFolder),
    config: () => store.config,
    onStatus: (kind, status) => bridge.notify(MIRROR_NOTICES[kind], status),
    onPlansChange: () => placeWindows(),
  });
  const operations = createOperations({
    store,
    mirrors,
    hasBrowser: outsideBrowser.isInstalled,
    hasWindows: windows.areAvailable,
    sampleMessages: () => sampleMessages(languageState(store.language).messages),
    displays: windows.displays,
    feed,
    sounds,
    regions: schedule,
    shortcuts,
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
    sockets: { [FEED_PATH]: feed, [BRIDGE_PATH]: bridge, [MIRROR_PATH]: mirrors.viewers },
    log,
  });

  feed.keep("OverlaysHiddenState", () => ({ on: false }));
  feed.keep("MiniclipPresentation", () => ({ on: false, selective: false }));
  feed.keep("RegionConfig", ({ target }) => regionConfig(store.config, target));
  for (const kind of SETTINGS_KINDS) {
    feed.keep(kind, ({ target }) => settingsMessage(kind, store.config, target));
  }
  feed.keep("TowerMode", () => ({ mode: store.config.standings.towerMode }));
  feed.keep("SessionInfo", () => session.record);
  feed.keep("LivePositions", ({ carClassId }) =>
    carClassId === undefined ? timing.positions() : timing.positionsOfClass(carClassId),
  );

  feed.keep("LivePresentationBaseline", ({ target }) => (target === "obs" ? replay.baseline() : undefined));

  feed.on("TimelinePresentation", (presentation, { target }) => {
    if (target === "game") replay.keepPresentation(presentation);
  });
  feed.onGreeted(replay.beginAfresh);
  feed.on("ClientLog", ({ msg }, page) => log(`[${page.client}] ${msg}`));

  bridge.onDeserted(shortcuts.cancelCapture);
  shortcuts.register(store.config.last4laps);

  store.onChange((config, before) => {
    bridge.notify("onConfigChange", config);
    feed.refresh("RegionConfig", "RegionState", ...SETTINGS_KINDS);
    if (!haveSameShortcuts(config.last4laps, before.last4laps)) shortcuts.register(config.last4laps);
    mirrors.update();
    placeWindows();
  });

  const origin = `http://${LOOPBACK}:${server.port}`;
  const panelAddress = access.pageAddress(origin);
  const placeWindows = arrangeWindows({
    windows,
    config: () => store.config,
    mirrors,
    origin,
    panelAddress,
    log,
  });
  windows.onDisplaysChanged(() => bridge.notify("onDisplaysChanged", undefined));
  mirrors.update();

  function sendReplay(telemetry: Telemetry): void {
    const playback = new Map(schedule.following().map((region) => [region, classOf(region)]));
    for (const { region, kind, data } of replay.step(telemetry, playback, performance.now())) {
      feed.send(
        kind,
        () => data,
        (page) => page.region === region,
      );
    }
  }

  // Stops, tyres and best laps of a race count from its start, wherever in it the simulated weekend begins.
  const { record, frames } = simulator.sessionSoFar?.() ?? { record: {}, frames: [] };
  for (const telemetry of frames) {
    timing.step(telemetry, record);
    // Recording is what takes long, and a replay glides over two seconds.
    if (telemetry.SessionTime % 2 === 0) replay.record(telemetry, timing, record);
  }

  simulator.start({
    onFrame(frame) {
      const turn = session.take(frame);
      // The race on air goes on from where it was once the simulator is back at the live moment.
      if (turn === "replayed") return sendReplay(frame.telemetry);
      if (turn === "restarted") {
        timing.reset();
        feed.startSession();
        replay.beginAfresh();
      }
      // The tower leaves a mode that was chosen by hand when another session begins.
      if (turn !== "same")
        store.change((config) => changeSection(config, "standings", { towerMode: "normal" }));

      timing.step(frame.telemetry, session.record);
      if (turn !== "same") schedule.happen({ kind: "sessionBegan", mode: timing.positions().meta.mode });
      feed.sendTelemetry(frame.telemetry);
      if (isTimeForPositions(timing.positions())) feed.refresh("LivePositions");
      // It is long, and must not hold up the cars.
      if (frame.sessionText !== undefined) feed.refresh("SessionInfo");
      replay.record(frame.telemetry, timing, session.record);
      sendReplay(frame.telemetry);
    },
    onConnection(connected) {
      if (!connected) {
        // Cars that stand still for ever must not stay on air. The driver may come back to the same race, though.
        timing.pause();
        feed.startSession();
        feed.refresh("LivePositions");
      }
      bridge.notify("onSDKStatus", connected);
    },
  });

  return {
    panelAddress,
    async stop() {
      simulator.stop();
      shortcuts.stop();
      windows.stop();
      mirrors.close();
      schedule.stop();
      feed.stop();
      await Promise.all([server.stop(), outsideBrowser.stop()]);
      await store.close();
    },
  };
}
