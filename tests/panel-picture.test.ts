import { expect, test } from "vitest";
import { openPanel, startHost } from "./support/host";
import { turnTo } from "./support/panel";

test("every page says that viewers see the past, and that nobody directs any more", async () => {
  const panel = await openPanel(await startHost({ at: "race+700" }));
  await turnTo(panel, "directorCut");
  const desk = panel.locator("#pageDirectorCut");
  await desk.getByText("Start automatic directing").click();
  await desk.getByText("Take manual control").waitFor();
  await desk.getByText("Back 10 s").click();
  await desk.getByText("REPLAY ON AIR").waitFor();

  await turnTo(panel, "left");
  const line = panel.locator("#picture");
  await line.getByText("REPLAY ON AIR").waitFor();
  await line.getByText("Automatic directing has stopped.").waitFor();
  await line.getByText("Back to live").press("Enter");
  await expect.poll(() => line.getByText("REPLAY ON AIR").isVisible()).toBe(false);

  // What was pressed is gone, and the keyboard goes on beside it.
  await panel.keyboard.press("Tab");
  expect(await panel.locator(":focus").textContent()).toBe("Start automatic directing");
  await panel.keyboard.press("Enter");
  await expect.poll(() => line.isVisible()).toBe(false);
  expect(await panel.locator(":focus").textContent()).toBe("Left");
  expect(panel.errors).toEqual([]);
});
