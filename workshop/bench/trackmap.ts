// What the track map costs its page: 63 cars in the thick of a race, all with labels, gliding at the display's rate.
import { readSessionText } from "../../desktop/host/simulator/session-text";
import { weekendMoment } from "../../desktop/host/simulator/simulated-weekend";
import { runningOrder, startStage } from "../../tests/support/stage";
import { type Figure, launchBrowser, percentile, recordTrace } from "./measuring";
import { CARS, RACE } from "./process-talk";

const BEGINNING_S = 600;
const SAMPLE_MS = 62;
const MEASURED_MS = 10_000;

export async function benchTrackMap(): Promise<Figure[]> {
  const stage = await startStage();
  const browser = await launchBrowser();
  try {
    stage.show("trackmap", ["trackmap"]);
    const { sessionText, telemetry } = weekendMoment(RACE, BEGINNING_S, CARS);
    stage.send("SessionInfo", readSessionText(sessionText)!);
    const order = telemetry.CarIdxPosition.flatMap((position, carIdx) => (position > 0 ? [carIdx] : []));
    stage.send("LivePositions", runningOrder(order, { camCarIdx: telemetry.CamCarIdx }));
    const page = await browser.newPage({ viewport: { width: 480, height: 450 } });
    await page.goto(`${stage.origin}/trackmap.html?item=trackmap&target=obs`);

    const samples = Array.from(
      { length: MEASURED_MS / SAMPLE_MS },
      (_, i) => weekendMoment(RACE, BEGINNING_S + (i * SAMPLE_MS) / 1000, CARS).telemetry,
    );
    const trace = await recordTrace(await browser.newBrowserCDPSession(), async () => {
      for (const { SessionNum, SessionTime, CarIdxLapDistPct } of samples) {
        stage.send("Telemetry", { SessionNum, SessionTime, CarIdxLapDistPct });
        await page.waitForTimeout(SAMPLE_MS);
      }
    });
    const pictures = trace.filter(({ name }) => name === "FireAnimationFrame");
    const scriptingMs = pictures.map(({ dur = 0, tdur = dur }) => tdur / 1000);
    return [
      {
        name: `track map: pictures a second, ${CARS} cars`,
        value: (pictures.length * 1000) / MEASURED_MS,
        unit: "",
      },
      {
        name: "track map: scripts for a picture, median",
        value: percentile(scriptingMs, 0.5),
        unit: "ms",
        limit: 2,
      },
      { name: "track map: likewise, 99th percentile", value: percentile(scriptingMs, 0.99), unit: "ms" },
    ];
  } finally {
    await browser.close();
    await stage.stop();
  }
}
