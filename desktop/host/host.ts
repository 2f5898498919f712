// Puts the rooms of the house together. A frame's road goes from top to bottom: simulator, timing, regions, feed, pages.

import type { RegionStateRecord } from "../../contract/feed";
import { FEED_PATH } from "../../contract/feed";
import { REGION_ITEMS, REGIONS } from "../../contract/regions";
import type { SessionInfoRecord } from "../../contract/session-info";
import { createFeed } from "./feed/feed";
import { createPositionsPace } from "./feed/positions-pace";
import { createPlaceholderSimulator, createPlaceholderTiming } from "./placeholder";
import { createPanelAccess } from "./server/panel-access";
import { createRoutes } from "./server/routes";
import { LOOPBACK, startServer } from "./server/server";

export interface HostOptions {
  port: number;
  /** Where the simulated weekend begins, such as "race+1200". */
  at: string;
  programFolder: string;
  dataFolder: string;
  log(line: string): void;
}

export interface Host {
  panelAddress: string;
  stop(): Promise<void>;
}

export async function startHost({ port, programFolder, log }: HostOptions): Promise<Host> {
  const simulator = createPlaceholderSimulator();
  const timing = createPlaceholderTiming();
  const feed = createFeed({ classOf: () => undefined, log });
  const positionsPace = createPositionsPace();
  let session: SessionInfoRecord = {};

  const access = createPanelAccess();
  const server = await startServer({
    port,
    answer: createRoutes(programFolder, access),
    sockets: { [FEED_PATH]: feed },
    log,
  });

  feed.keep("OverlaysHiddenState", () => ({ on: false }));
  feed.keep("MiniclipPresentation", () => ({ on: false, selective: false }));
  feed.keep("RegionState", everythingVisible);

  simulator.start({
    onFrame({ telemetry, sessionText }) {
      if (sessionText !== undefined) {
        session = JSON.parse(sessionText);
        feed.keep("SessionInfo", () => session);
      }
      timing.step(telemetry, session);
      feed.sendTelemetry(telemetry, false);
      if (positionsPace.isDue(timing.positions(), performance.now())) {
        feed.keep("LivePositions", ({ carClassId }) =>
          carClassId === undefined ? timing.positions() : timing.positionsOfClass(carClassId),
        );
      }
    },
    onConnection() {},
  });

  return {
    panelAddress: access.pageAddress(`http://${LOOPBACK}:${server.port}`),
    async stop() {
      simulator.stop();
      feed.stop();
      await server.stop();
    },
  };
}

function everythingVisible(): RegionStateRecord {
  const regions = REGIONS.map((region) => [
    region,
    { status: "open", visible: [...REGION_ITEMS[region]], manual: [], enabled: {} },
  ]);
  return { regions: Object.fromEntries(regions), enabled: {} };
}
