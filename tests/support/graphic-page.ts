// Opens one graphic by itself on a stage.

import { expect } from "vitest";
import { type OpenedPage, openPage } from "./host";
import type { Stage } from "./stage";

/** Returns once it hears the stage. */
export async function openGraphic(
  stage: Stage,
  path: string,
  size: { width: number; height: number },
): Promise<OpenedPage> {
  const page = await openPage(stage, path, size);
  const isReady = () => stage.heard.some(({ event }) => event === "ClientReady");
  await expect.poll(isReady).toBe(true);
  return page;
}

/** Its clock stands still, and `page.clock.runFor` takes it on. */
export async function openStillGraphic(...where: Parameters<typeof openGraphic>): Promise<OpenedPage> {
  const page = await openGraphic(...where);
  // Only now, so that the connection keeps itself alive in real time.
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  return page;
}
