import { afterEach, expect, test } from "vitest";
import type { ComparedLaps, HostMessages, Last4LapsShow } from "../contract/feed";
import { openGraphic } from "./support/graphic-page";
import { type Stage, startStage } from "./support/stage";

let stage: Stage;
afterEach(() => stage.stop());

const row = (position: number, surname: string, ...values: number[]): ComparedLaps => ({
  carIdx: position,
  position,
  surname,
  flairName: "Brazil",
  cells: values.map((value) => ({ type: value < 0 ? "delta" : "time", value })),
});

test("two rivals' laps stand side by side, and another rival comes in place", async () => {
  stage = await startStage();
  stage.show("bottom", ["last4laps"]);
  const page = await openGraphic(stage, "/bottom.html?item=last4laps&target=game", {
    width: 960,
    height: 220,
  });
  const parts = ["title", "lap", "position", "surname", "cell"].map((part) => `.show .last4-${part}`);
  const lines = () => page.locator(parts.join()).allTextContents();

  const leader = row(1, "Monteverde", 84.9996, -0.483, 86.2, 59.9);
  const show: Last4LapsShow = {
    active: true,
    eventId: "lap-12",
    durationMs: 60_000,
    elapsedMs: 5000,
    laps: [9, 10, 11, 12],
    rows: [leader, row(2, "Åkerhielm", -0.0004, 85.1, -1.2, 0)],
  };
  stage.send("Last4LapsShow", show);
  const heading = ["LAST 4 LAPS", "LAP 9", "LAP 10", "LAP 11", "LAP 12"];
  const laps = ["1", "MONTEVERDE", "1:24.999", "-0.483", "1:26.200", "0:59.900"];
  await expect
    .poll(lines)
    .toEqual([...heading, ...laps, "2", "ÅKERHIELM", "-0.000", "1:25.100", "-1.200", "—"]);

  const card = page.locator(".last4-card");
  const shownMs = () =>
    card.evaluate((element) => Number.parseFloat(element.style.getPropertyValue("--shown")));
  const before = await shownMs();
  stage.send("Last4LapsShow", {
    ...show,
    rows: [leader, row(3, "Quiroga-Ibáñez-Monteverde", -0.1, 85.2, 86.1, 61)],
  });
  await expect.poll(lines).toContain("QUIROGA-IBÁÑEZ-MONTEVERDE");
  expect(await shownMs(), "nothing comes in again").toBeGreaterThanOrEqual(before);

  stage.send("Last4LapsConfig", { enabled: false } as HostMessages["Last4LapsConfig"]);
  await expect.poll(lines).toEqual([]);
  const reported = stage.heard.filter(({ event }) => event === "OverlayActivity").map(({ active }) => active);
  expect(reported).toEqual([true, false]);
});
