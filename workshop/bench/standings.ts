// What the film of a full-screen table costs: to lay it out, to put it to another moment, and a frame of its dots.

import { CHAMPIONSHIP } from "../../tests/support/championship-samples";
import { startStage } from "../../tests/support/stage";
import { type Figure, launchBrowser } from "./measuring";

export async function benchStandings(): Promise<Figure[]> {
  const stage = await startStage();
  const browser = await launchBrowser();
  try {
    stage.show("fullscreen", ["championship"]);
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
    await page.goto(`${stage.origin}/fullscreen.html?item=championship&target=obs`);
    await page.waitForFunction("window.__championshipPreview");
    const [build, seek, dots] = (await page.evaluate(`(() => {
      const content = ${JSON.stringify({ ...CHAMPIONSHIP, paused: true })};
      const median = (act) => {
        const times = Array.from({ length: 41 }, (_, at) => {
          const start = performance.now();
          act(at);
          return performance.now() - start;
        });
        return times.sort((one, other) => one - other)[20];
      };
      const show = (eventId, elapsedMs) => __championshipPreview({ ...content, eventId, elapsedMs });
      const canvas = document.querySelector(".championship__dots");
      return [
        median((at) => show("film " + at, 1000)),
        median((at) => show("film 40", 6000 + 500 * at)),
        median((at) => {
          show("film 40", 3600 + 30 * at);
          canvas.getContext("2d").getImageData(5, 5, 1, 1);
        }),
      ];
    })()`)) as [number, number, number];
    return [
      { name: "full-screen table: to lay out two pages, median", value: build, unit: "ms", limit: 80 },
      { name: "full-screen table: to show another moment, median", value: seek, unit: "ms", limit: 5 },
      { name: "full-screen table: a frame of dots, median", value: dots, unit: "ms", limit: 25 },
    ];
  } finally {
    await browser.close();
    await stage.stop();
  }
}
