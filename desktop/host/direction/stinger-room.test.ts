import { EventEmitter } from "node:events";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import type { Configuration } from "../../../contract/configuration";
import type { ReplayTransitionState } from "../../../contract/feed";
import type { Target } from "../../../contract/regions";
import { readConfiguration } from "../configuration/shape";
import { createFeed, type Feed } from "../feed/feed";
import { cardToMoment, createStingerRoom, type StingerRoom } from "./stinger-room";

const session = {
  DriverInfo: { Drivers: [{ CarIdx: 4, UserName: "Joost van der Meulen", CarNumber: "07" }] },
};
let config: Configuration;
let feed: Feed;
let room: StingerRoom;
let isCovered: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  config = readConfiguration({});
  feed = createFeed({ classOf: () => undefined, log: () => {} });
  // The first page.
  feed.setSpeakers({ cut: 1 });
  isCovered = false;
  room = createStingerRoom({
    feed,
    config: () => config,
    session: () => session,
    isCovered: () => isCovered,
  });
});
afterEach(() => {
  room.stop();
  feed.stop();
  vi.useRealTimers();
});

/** A region's page that gets every card ready at once. While nobody sees it, its browser draws nothing. */
function open(path = "/fullscreen.html", target: Target = "obs", isHidden = false) {
  const heard: ReplayTransitionState[] = [];
  const say = (event: string, fields: object) =>
    socket.emit("message", Buffer.from(JSON.stringify({ event, ...fields })), false);
  const socket = Object.assign(new EventEmitter(), {
    bufferedAmount: 0,
    send(text: Buffer) {
      const { event, data } = JSON.parse(text.toString());
      if (event !== "ReplayTransitionState") return;
      heard.push(data);
      const { id, phase, coversMs } = data;
      if (phase === "prepare") queueMicrotask(() => say("ReplayTransitionReady", { id }));
      if (phase === "enter" && !isHidden)
        setTimeout(() => say("ReplayTransitionReady", { id, covers: true }), coversMs);
    },
  });
  feed.accept(socket as unknown as WebSocket);
  say("ClientReady", { data: { client: "region-app", target, path } });
  if (isHidden) say("OverlayActivity", { active: false, hidden: true });
  return heard;
}
const phases = (heard: readonly ReplayTransitionState[]) => heard.map(({ phase }) => phase);

test("a card goes to the pages that show the whole picture, and names its driver", async () => {
  const stream = open();
  const left = open("/left.html");
  const covered = room.cover({ kind: "driver", carIdx: 4 });
  await vi.advanceTimersByTimeAsync(600);
  const id = await covered;
  // Opened later, it must find the same moment.
  const late = open("/fullscreen.html", "game");
  await vi.advanceTimersByTimeAsync(2000);
  await room.uncover(id);
  await vi.advanceTimersByTimeAsync(2000);

  expect(phases(stream)).toEqual(["prepare", "enter", "exiting", "release"]);
  expect(stream[1]).toMatchObject({
    driver: { firstName: "Joost", surname: "VAN DER MEULEN" },
    imageUrl: expect.stringContaining("_07.png"),
  });
  expect(phases(late)).toEqual(["enter", "exiting", "release"]);
  expect(late[0]!.enterAt).toBe(stream[1]!.enterAt);
  expect(late[0]!.serverTime).toBeGreaterThan(stream[1]!.serverTime + 100);
  // Both play its sound, and one of them is heard.
  expect([stream, late].map(([state]) => state!.audio.volume)).toEqual([70, 0]);
  expect(left).toEqual([]);
});

test.each([
  ["Ilse Vorandt", { firstName: "Ilse", surname: "VORANDT" }],
  ["-", { firstName: "", surname: "#07" }],
  ["", { firstName: "Joost", surname: "VAN DER MEULEN" }],
])("the card to a moment names who drove the car then: %o", async (name, driver) => {
  const stream = open();
  const car = { carIdx: 4, carNum: "07", name, place: 1, placeInClass: 1 };
  const moment = { id: "", type: "OVERTAKE", sessionNum: 2, sessionTime: 60, lap: 1, cars: [car] } as const;
  void room.cover(cardToMoment(moment, 0));
  await vi.advanceTimersByTimeAsync(600);
  expect(stream[0]!.driver).toEqual(driver);
});

test.each<[string, () => Parameters<StingerRoom["cover"]>[0]]>([
  [
    "the operator wants none between laps",
    () => {
      config.highlights.enabled = false;
      return { kind: "lap", lap: 3 };
    },
  ],
  [
    "it is switched off for this output",
    () => {
      config.regions.fullscreen.items["replay"] = { game: true, obs: false };
      return { kind: "live" };
    },
  ],
  [
    "a full-screen table hides the cut",
    () => {
      isCovered = true;
      return { kind: "live" };
    },
  ],
  ["nobody knows the driver", () => ({ kind: "driver", carIdx: 63 })],
])("the picture changes at once, without a card: %s", async (_, prepare) => {
  const stream = open();
  const id = await room.cover(prepare());
  await room.uncover(id);
  expect(stream).toEqual([]);
});

test.each([
  ["enters", 500],
  ["covers the picture", 1500],
  ["leaves", 3500],
])("a second card takes over from one that %s, and nothing shows in between", async (_, afterMs) => {
  const stream = open();
  const first = room.cover({ kind: "lap", lap: 3 });
  void first.then(room.uncover);
  await vi.advanceTimersByTimeAsync(afterMs);
  const second = room.cover({ kind: "live" });
  const { id, active, enterAt, coversMs, serverTime } = stream.at(-1)!;
  expect([active, serverTime - enterAt]).toEqual([true, expect.closeTo(coversMs, 0)]);
  expect(stream.slice(1).every((state) => state.active)).toBe(true);

  // Whoever waited for the first one need not wait any longer, and can't take the second away.
  await vi.advanceTimersByTimeAsync(600);
  await room.uncover(await first);
  room.drop(await first);
  expect(stream.at(-1)).toMatchObject({ id, phase: "enter", kind: "live" });
  void room.uncover(await second);
  await vi.advanceTimersByTimeAsync(2000);
  expect(phases(stream).slice(-2)).toEqual(["exiting", "release"]);
});

test("the picture doesn't wait for a scene that nobody sees", async () => {
  const changesAfter = async () => {
    const since = Date.now();
    const covered = room.cover({ kind: "cut" }).then((id) => {
      void room.uncover(id);
      return Date.now() - since;
    });
    await vi.advanceTimersByTimeAsync(2000);
    return covered;
  };
  open();
  const alone = await changesAfter();
  open("/fullscreen.html", "obs", true);
  expect(await changesAfter()).toBe(alone);
});

test("nobody waits for ever because the clock has moved on between two looks at it", async () => {
  open();
  const now = performance.now.bind(performance);
  let lateMs = 0;
  let lookTakesMs = 0;
  const clock = vi.spyOn(performance, "now").mockImplementation(() => now() + (lateMs += lookTakesMs));
  for (; lookTakesMs < 5; lookTakesMs += 0.25) {
    const changed = vi.fn();
    void room.cover({ kind: "cut" }).then(changed);
    await vi.advanceTimersByTimeAsync(2000);
    expect(changed).toHaveBeenCalledOnce();
  }
  clock.mockRestore();
});
