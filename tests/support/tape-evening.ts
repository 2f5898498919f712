// The day after a league's evening: a simulator that plays the saved replay of a known event, and a stream whose one source has all
// graphics, in the host's own time.

import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { vi } from "vitest";
import type { Telemetry } from "../../contract/telemetry";
import type { SimulatorCommand, SimulatorListeners } from "../../desktop/host/simulator/simulator";
import { FRAMES_A_SECOND, playbackClock } from "../../desktop/host/simulator/tape";
import { lastWordOf } from "../../desktop/host/simulator/weekend/gaps";
import type { Graphic } from "./air-pages";
import { openEveningPage } from "./evening-page";
import { type EventSession, tellEvent } from "./known-event";
import { newDataFolder, startOwnHost, stopOwnHosts } from "./own-host";
import { arrive } from "./page-socket";

export interface Recording {
  session: EventSession;
  lastsS: number;
  eventId: number;
}

interface Plans {
  recording: Recording;
  graphics: readonly Graphic[];
  settings: object;
  season: object;
}

const FRAME_MS = 250;

/** It plays from its beginning, and obeys at once. */
function playTape({ session, lastsS, eventId }: Recording) {
  const event = tellEvent([session], eventId);
  const { telemetry: end, sessionText } = event.frame(0, lastsS);
  const lastWord = lastWordOf(end);
  let time = 0;
  let play = { ReplayPlaySpeed: 1, ReplayPlaySlowMotion: false };

  return {
    sessionText: sessionText.replace(/(SimMode: )"?full"?/, "$1replay"),
    send(command: SimulatorCommand): void {
      if (command.kind === "replayToSessionTime") time = command.sessionTimeMs / 1000;
      if (command.kind === "replaySpeed")
        play = { ReplayPlaySpeed: command.speed, ReplayPlaySlowMotion: command.slowMotion };
    },
    /** So many seconds later. */
    next(seconds: number): Telemetry {
      time = Math.min(lastsS, Math.max(0, time + seconds * playbackClock(play).speed));
      return {
        ...event.frame(0, time).telemetry,
        ...lastWord,
        ...play,
        IsOnTrack: false,
        IsReplayPlaying: true,
        ReplayFrameNum: Math.floor(time * FRAMES_A_SECOND),
        ReplayFrameNumEnd: Math.floor((lastsS - time) * FRAMES_A_SECOND),
      };
    },
  };
}

export async function openTapeEvening({ recording, graphics, settings, season }: Plans) {
  const folder = newDataFolder();
  mkdirSync(join(folder, "seasons"));
  writeFileSync(join(folder, "settings.json"), JSON.stringify({ config: settings }));
  writeFileSync(join(folder, "seasons/league-9-3.json"), JSON.stringify(season));
  const tape = playTape(recording);
  let simulator: SimulatorListeners | undefined;
  const host = await startOwnHost(
    {
      connected: true,
      start(listeners) {
        simulator = listeners;
      },
      stop() {},
      send: tape.send,
    },
    folder,
  );
  const pages = graphics.map((item) => openEveningPage(host, item));
  await arrive();
  let isLoaded = false;
  /** By page, with the turn that it shows. */
  let onAir = new Map<string, string>();

  return {
    host,
    send: tape.send,
    /** What has come meanwhile, in its order. */
    async pass(seconds: number): Promise<string[]> {
      const came: string[] = [];
      for (let leftMs = seconds * 1000; leftMs > 0; leftMs -= FRAME_MS) {
        vi.advanceTimersByTime(FRAME_MS);
        const telemetry = tape.next(FRAME_MS / 1000);
        simulator!.onFrame(isLoaded ? { telemetry } : { telemetry, sessionText: tape.sessionText });
        isLoaded = true;
        await arrive();
        for (const { page } of pages) page.tick();
        const seen = new Map<string, string>();
        for (const { page } of pages)
          if (page.isSeen && page.turn !== undefined) seen.set(page.item, page.turn);
        came.push(...[...seen.keys()].filter((item) => onAir.get(item) !== seen.get(item)));
        onAir = seen;
      }
      return came;
    },
    async close() {
      for (const { close } of pages) close();
      await stopOwnHosts();
    },
  };
}
