/*
 * Hands made-up monitors to displaysOf and onSomeDisplay and compares the keys, order and window
 * places that come back. Every monitor stands at y 0 and is 1080 high, so only x and width set one
 * apart from another.
 */
import { expect, test } from "vitest";
import { displaysOf, type Monitor, onSomeDisplay } from "./displays";

const monitor = (name: string, x: number, width = 1920): Monitor => ({
  name,
  position: { x, y: 0 },
  size: { width, height: 1080 },
});

test("a display keeps its key when others come, go and push it aside", () => {
  const alone = displaysOf([monitor("AOC 27", 0)], monitor("AOC 27", 0));
  const ultrawide = monitor("LG Ultrawide", 0, 3440);
  // The AOC is passed first but stands at 3440, so sorting by x puts the ultrawide at 0 before it.
  const pushedAside = displaysOf([monitor("AOC 27", 3440), ultrawide], ultrawide);
  expect(pushedAside.map(({ key, primary, bounds }) => [key, primary, bounds.x])).toEqual([
    ["LG Ultrawide", true, 0],
    ["AOC 27", false, 3440],
  ]);
  expect(pushedAside[1]!.key).toBe(alone[0]!.key);
});

test("two displays of one make are two displays, whichever the system lists first", () => {
  const [left, right] = [monitor("AOC 27", 0), monitor("AOC 27", 1920)];
  // `left` stays primary throughout, as it has no part in the keys.
  const keys = (monitors: Monitor[]) => displaysOf(monitors, left).map(({ key, bounds }) => [key, bounds.x]);
  expect(keys([left, right])).toEqual([
    ["AOC 27", 0],
    ["AOC 27 2", 1920],
  ]);
  expect(keys([right, left])).toEqual(keys([left, right]));
});

test("a display goes by its own path, whichever output it is plugged into", () => {
  const paths: Record<string, string> = { "\\\\.\\DISPLAY1": "AOC2701#5", "\\\\.\\DISPLAY2": "GSM5B09#7" };
  const plugged = [monitor("\\\\.\\DISPLAY1", 0), monitor("\\\\.\\DISPLAY2", 1920)];
  // The path takes the place of the name as key, while the label is empty because the name begins
  // with \\.\ .
  const displays = displaysOf(plugged, null, (name) => paths[name]);
  expect(displays.map(({ key, label }) => [key, label])).toEqual([
    ["AOC2701#5", ""],
    ["GSM5B09#7", ""],
  ]);
});

// The second window has its middle at 1800, 1000, still inside 1920 by 1080, so it stays. The last
// is held to 1920 - 800 = 1120 and 1080 - 600 = 480.
test.each([
  ["where it was put", [300, 200], [300, 200]],
  ["across the edge of one that is there", [1400, 700], [1400, 700]],
  ["on the nearest one, when its own was unplugged", [2400, 200], [1120, 200]],
  ["and whole, also in height", [2400, 3000], [1120, 480]],
])("a window stands %s", (_, [x = 0, y = 0], place) => {
  const [display] = displaysOf([monitor("AOC 27", 0)], null);
  const window = onSomeDisplay({ x, y, width: 800, height: 600 }, [display!]);
  expect([window.x, window.y]).toEqual(place);
  // With no display at all there is no nearest one, and the window comes back unchanged.
  expect(onSomeDisplay({ x, y, width: 800, height: 600 }, [])).toMatchObject({ x, y });
});
