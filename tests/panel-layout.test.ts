import { expect, test } from "vitest";
import { LOCALES } from "../contract/bridge";
import { standInForDirector } from "./support/director";
import { createDirectorStandIn } from "./support/director-host";
import { openPanel, startHost } from "./support/host";
import { chooseLanguage, turnTo } from "./support/panel";
import { unreadTexts } from "./support/unread-texts";

const WINDOWS = [
  [1280, 800],
  [1000, 700],
  [800, 700],
  // Half of a small screen, beside the streaming software.
  [683, 728],
  [500, 800],
] as const;
const SPIN = { code: "highlights.clip.spin", params: { driver: "João Pedro Figueiredo" } };

test("nothing is cut or covered on any page, in any language, also in a small window", async () => {
  const panel = await openPanel(await startHost({ at: "race+700" }));
  // In the middle of a race most is said: the director is at work, and replays wait for their turn.
  const director = createDirectorStandIn(({ auto, monitor }) => {
    monitor.frozen = true;
    const history = [{ at: 0, text: SPIN }];
    Object.assign(auto, { active: true, mode: "live", reason: SPIN, queued: 12, queueStatus: SPIN, history });
  });
  await standInForDirector(panel, director);
  // What opens or fades in would still be on its way.
  await panel.emulateMedia({ reducedMotion: "reduce" });
  await panel.reload();
  await turnTo(panel, "highlights");
  await panel.locator("#hlBtnForceGenerate").click();
  await panel.locator("#hlEventsBody tr").first().waitFor();
  await turnTo(panel, "directorCut");
  await panel.locator(".dc-moments tbody tr").first().waitFor();

  const faults: string[] = [];
  for (const language of LOCALES) {
    await chooseLanguage(panel, language);
    await panel.locator(`html[lang="${language}"]`).waitFor();
    for (const [width, height] of WINDOWS) {
      await panel.setViewportSize({ width, height });
      const found = await panel.evaluate(unreadTexts);
      faults.push(...found.map((fault) => `${language}, ${width} px, ${fault}`));
    }
  }
  expect(faults).toEqual([]);
  expect(panel.errors).toEqual([]);
});
