import { expect, test } from "vitest";
import { openPanelWindow } from "./panel-window";

const TITLE_BAR = 32;
const TASKBAR = 48;

test.each([
  ["full HD", 1920, 1080, 1],
  ["a laptop, with everything a quarter larger", 1920, 1080, 1.25],
  ["a small laptop", 1920, 1080, 1.5],
  ["a television", 3840, 2160, 3],
  ["an old laptop", 1366, 768, 1],
])("the foot of the control panel can be reached on %s", (_, width, height, scaleFactor) => {
  const opened: Record<string, number>[] = [];
  const window = { createWebview() {}, setWindowIcon() {}, setTaskbarIcon() {}, on() {} };
  openPanelWindow({ kind: "panel", name: "panel", address: "" }, {
    application: {
      createBrowserWindow(options: Record<string, number>) {
        opened.push(options);
        return window;
      },
    },
    context: {},
    icon: new Uint8Array(),
    monitor: { size: { width, height }, position: { x: 0, y: 0 }, scaleFactor },
    onClosed() {},
  } as never);
  const [place] = opened;
  expect(place!.y).toBeGreaterThanOrEqual(0);
  expect(place!.y! + TITLE_BAR * scaleFactor + place!.height!).toBeLessThanOrEqual(
    height - TASKBAR * scaleFactor,
  );
});
