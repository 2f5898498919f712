import { expect, test } from "vitest";
import { createFramePacing } from "./frame-pacing";
import { IntroPerformance, type PhaseReport } from "./performance";

test.each([
  [60, 60],
  [90, 90],
  [100, 50],
  [144, 72],
  [165, 55],
  [240, 60],
])("a display of %i Hz is drawn on %i times a second", (hz, drawn) => {
  const { frameDue } = createFramePacing();
  const due = Array.from({ length: 2 * hz }, (_, i) => frameDue(1000 + (i * 1000) / hz));
  expect(due.slice(hz).filter(Boolean)).toHaveLength(drawn);
});

test("each phase reports its frames, and a long one counts where it ended", () => {
  const reports: PhaseReport[] = [];
  const context = { source: "preview", trackId: 1, width: 1, height: 1, pixelRatio: 1, preparationMs: 0 };
  const film = new IntroPerformance(context, (report) => reports.push(report));
  film.sample("opening", 0, 2, 0, 20);
  film.sample("globe", 250, 150, 250, 5);
  film.resetClock();
  film.sample("globe", 9000, 150, 266, 9);
  film.finish();
  film.sample("globe", 9016, 1, 282, 9);
  expect(reports).toMatchObject([
    { phase: "opening", frames: 1, intervals: 0, frameMsMean: 0, cpuMsP95: 2, maxDrawCalls: 20 },
    {
      phase: "globe",
      frames: 2,
      intervals: 1,
      frameMsMax: 250,
      over100: 1,
      maxFrameAtMs: 250,
      cpuMsP95: 150,
    },
  ]);
});
