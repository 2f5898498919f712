import { expect, test } from "vitest";
import {
  cameraAtOffset,
  clipLap,
  clipMatchesPilot,
  clipParticipants,
  compareLapClips,
  createPlaybackHealth,
  createTransitionGate,
  filterClips,
  lapGroupKey,
  listDrivers,
  participantLabel,
  shouldOverlapLap,
} from "./highlight-player-core";

const clip = (fields: object) => ({ mode: "extended", sessionNum: 2, type: "OVERTAKE", ...fields }) as never;
const onLap = (lap: number | null, more = {}) => clip({ events: [{ lap }], ...more });

test.each([
  ["the start is lap 1, whatever its event says", onLap(5, { type: "START_TV1" }), 1],
  ["a restart is on the leader's lap", onLap(5, { type: "RESTART" }), 5],
  ["no lap 0", onLap(0), null],
  ["no lap 1000", onLap(1000), null],
  ["no event", clip({}), null],
])("lap of a clip: %s", (_, of, lap) => {
  expect(clipLap(of)).toBe(lap);
  expect(lapGroupKey(of)).toBe(lap === null ? null : `extended:2:${lap}`);
});

test("clips play by session, lap and time, and by id when nothing else tells them apart", () => {
  const order = [
    onLap(1, { id: "first", sessionTime: 90 }),
    onLap(2, { id: "later lap, noticed earlier", sessionTime: 80 }),
    onLap(2, { id: "a", sessionTime: 95, startOffset: -5 }),
    onLap(2, { id: "b", sessionTime: 95, startOffset: -5 }),
    onLap(2, { id: "begins later", sessionTime: 95, startOffset: -1 }),
    onLap(1, { id: "next session", sessionNum: 3, sessionTime: 1 }),
  ];
  expect([...order].reverse().sort(compareLapClips)).toEqual(order);
});

test.each<[string, Parameters<typeof shouldOverlapLap>[0], boolean]>([
  ["a second is left", { current: onLap(3), next: onLap(4), remaining: 2, speed: 2, enabled: true }, true],
  ["more is left", { current: onLap(3), next: onLap(4), remaining: 2.01, speed: 2, enabled: true }, false],
  ["the same lap", { current: onLap(3), next: onLap(3), remaining: 0.5, speed: 1, enabled: true }, false],
  ["nothing follows", { current: onLap(3), next: null, remaining: 0.5, speed: 1, enabled: true }, false],
  ["it stands still", { current: onLap(3), next: onLap(4), remaining: 0, speed: 0, enabled: true }, false],
  ["no cards", { current: onLap(3), next: onLap(4), remaining: 0.5, speed: 1, enabled: false }, false],
])("leaves a clip early for the next lap: %s", (_, moment, leaves) => {
  expect(shouldOverlapLap(moment)).toBe(leaves);
});

test("a cut is in force from its second on", () => {
  const cut = (at: number) => ({ at, cameraGroup: `from ${at}`, cameraGroupNum: at });
  const cuts = clip({ cameraGroup: "TV1", cameraGroupNum: 9, cameraCuts: [cut(0), cut(4), cut(9)] });
  expect(cameraAtOffset(cuts, 4)).toMatchObject({ index: 1, cameraGroup: "from 4" });
  expect(cameraAtOffset(cuts, -1)).toEqual({ index: -1, cameraGroup: "TV1", cameraGroupNum: 9 });
});

const pass = clip({
  participants: ["Jia Wu", { carNum: "#12", name: "Léo Martin" }],
  events: [{ participants: [{ carIdx: 3, carNum: "7", name: "Jia Wu", role: "subject" }] }, { carNum: "#7" }],
});

test("a driver who is named in several ways is one driver", () => {
  expect(clipParticipants(pass)).toEqual([
    { carIdx: 3, carNum: "7", name: "Jia Wu", role: "involved" },
    { carIdx: null, carNum: "12", name: "Léo Martin", role: "involved" },
  ]);
  expect(participantLabel({ carIdx: 5 }, (key, params) => `${key} ${params?.["number"]}`)).toBe(
    "highlights.filter.car 5",
  );
});

test.each([
  ["ALL", true],
  ["", true],
  ["12", true],
  ["#12", true],
  ["léo martin", true],
  ["idx:3", true],
  ["idx:12", false],
  ["13", false],
  [{ key: "num:12" }, true],
])("the driver filter %j lets the clip through: %s", (filter, passes) => {
  expect(clipMatchesPilot(pass, filter)).toBe(passes);
});

test("filters keep the families of start and restart apart, and list drivers by number", () => {
  const clips = ["START_TV1", "RESTART", "OVERTAKE"].map((type) => clip({ type }));
  expect(filterClips(clips, { type: "start" })).toEqual([clips[0]]);
  expect(filterClips(clips, { type: "RESTART" })).toEqual([clips[1]]);
  const cars = ["10", "9", "100"].map((carNum) => clip({ participants: [{ carNum, name: "X" + carNum }] }));
  expect(listDrivers(cars).map(({ label }) => label)).toEqual(["#9 X9", "#10 X10", "#100 X100"]);
});

test("one bad answer is no trouble, five in a row are; a replay that hangs is noticed after its time", () => {
  const health = createPlaybackHealth();
  const at = (elapsed: number) => ({ valid: true, elapsed, finished: false, paused: false });
  for (let bad = 1; bad <= 4; bad++) expect(health.observe(null, 0).failed).toBe(false);
  expect(health.observe(at(1), 0)).toMatchObject({ status: "playing", advanced: true });
  for (let bad = 1; bad <= 5; bad++) expect(health.observe(null, 0).failed).toBe(bad === 5);

  expect(health.observe(at(1.02), 2400)).toMatchObject({ status: "playing", stalledForMs: 2400 });
  expect(health.observe(at(1.02), 2500)).toMatchObject({ status: "stalled", failed: true });
  expect(health.observe({ ...at(1.02), paused: true }, 9000)).toMatchObject({ status: "paused" });
  expect(health.observe(at(1.05), 9100)).toMatchObject({ status: "playing", advanced: true });
  expect(health.reset()).toMatchObject({ status: "idle", healthy: true, invalidSamples: 0 });
});

test("one action runs at a time, and what comes meanwhile is dropped", async () => {
  const told: boolean[] = [];
  const gate = createTransitionGate((isBusy: boolean) => {
    told.push(isBusy);
    throw new Error("a listener can't hold it up");
  });
  let finish = () => {};
  const first = gate.run(async ({ isCurrent }) => {
    await new Promise<void>((resolve) => (finish = resolve));
    return isCurrent();
  });
  expect(await gate.run(() => "dropped")).toEqual({ accepted: false, busy: true, activeId: 1 });
  gate.invalidate();
  finish();
  expect(await first).toEqual({ accepted: true, busy: false, stale: true, value: false });
  await expect(gate.run(() => Promise.reject(new Error("failed")))).rejects.toThrow("failed");
  expect(gate.state()).toEqual({ busy: false, id: null });
  expect(told).toEqual([true, false, true, false]);
  await expect(gate.run(undefined as never)).rejects.toThrow(TypeError);
});
