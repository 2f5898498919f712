// How long the Director Cut page's view of the race and the automatic director's next decision take the host.

import { readConfiguration } from "../../desktop/host/configuration/shape";
import type { AutoDirector } from "../../desktop/host/direction/auto-director";
import { cameraGroupsOf } from "../../desktop/host/direction/camera-groups";
import { createDirectorConsole } from "../../desktop/host/direction/console";
import { NOTHING_ON_AIR, type Sight } from "../../desktop/host/direction/decision";
import type { ReplayDesk } from "../../desktop/host/direction/desk";
import { direct } from "../../desktop/host/direction/directing";
import type { StingerRoom } from "../../desktop/host/direction/stinger-room";
import { newTapeWork } from "../../desktop/host/direction/tape-work";
import { readSessionText } from "../../desktop/host/simulator/session-text";
import { weekendMoment } from "../../desktop/host/simulator/simulated-weekend";
import { createTiming } from "../../desktop/host/timing/timing";
import { moment } from "./clips";
import { type Figure, percentile } from "./measuring";
import { CARS, RACE } from "./process-talk";

/**
 * Times two pieces of host work in this process, without a browser: the console's snapshot and one
 * decision by direct. A simulated race moves on by half a second per look, and timing and console
 * are brought up to date before the clock starts. Each look then adds one sample to either list,
 * and the medians of both are returned.
 */
const MOMENTS = 300;
const LOOKS = 200;
const FROM_S = 1500;

export function benchDirection(): Figure[] {
  const session = readSessionText(weekendMoment(RACE, FROM_S, CARS).sessionText)!;
  const timing = createTiming();
  // The moments come from the highlight benchmark: of 300, one is the start, 25 are incidents (5,
  // 17, 29 and so on) and 274 are overtakes.
  const moments = { all: Array.from({ length: MOMENTS }, (_, i) => moment(i)) };
  const idle = {
    active: false,
    mode: "manual",
    playback: { active: false },
    history: [],
    queued: 0,
  } as const;
  // The console is given functions instead of values for positions, session and configuration, so
  // a snapshot can ask for what holds after the latest step.
  const page = createDirectorConsole({
    moments,
    live: timing.positions,
    ofClass: timing.positionsOfClass,
    config: () => readConfiguration({}),
    session: () => session,
    isConnected: () => true,
    tape: newTapeWork(),
    freeTape: async () => ({ ok: true }),
    auto: { state: idle } as unknown as AutoDirector,
    desk: { owner: undefined } as ReplayDesk,
    stingers: {} as StingerRoom,
  });
  const cameras = cameraGroupsOf(session);
  let state = NOTHING_ON_AIR;
  const [snapshots, decisions]: number[][] = [[], []];
  for (let look = 0; look < LOOKS; look++) {
    const now = FROM_S + look / 2;
    const { telemetry } = weekendMoment(RACE, now, CARS);
    // Must come before the console and the decision, as both read positions from this timing. It
    // stays outside the measured span.
    timing.step(telemetry, session);
    page.follow(telemetry);
    const beganMs = performance.now();
    page.snapshot();
    const seenMs = performance.now();
    // Fetching positions and building the sight fall after seenMs, so they count towards the
    // decision and not the snapshot.
    const live = timing.positions();
    const sight: Sight = {
      now,
      live,
      moments: moments.all,
      cameras,
      mix: {},
      flyers: [],
      isRunningOn: true,
      isNewsDue: false,
      isNameUnread: false,
      toldWinner: undefined,
      isPictureTaken: false,
    };
    // The state is carried over, so each decision builds on the one before, as in a running
    // broadcast; starting afresh would repeat the opening decision 200 times.
    state = direct(state, sight).state;
    snapshots!.push(seenMs - beganMs);
    decisions!.push(performance.now() - seenMs);
  }
  return [
    {
      name: `director: a view of the race, ${MOMENTS} moments`,
      value: percentile(snapshots!, 0.5),
      unit: "ms",
      limit: 2,
    },
    { name: "director: a decision", value: percentile(decisions!, 0.5), unit: "ms", limit: 1 },
  ];
}
