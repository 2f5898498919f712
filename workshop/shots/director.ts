// Pictures of the Director Cut page with a full race on it, in every language and at the sizes of common windows.

import { LOCALES } from "../../contract/bridge";
import type { DirectorSnapshot } from "../../contract/director";
import { NOTHING_KNOWN } from "../../desktop/ui/director/console-core";
import { standInForDirector } from "../../tests/support/director";
import { createDirectorStandIn } from "../../tests/support/director-host";
import type { Moment, Taking } from "./moment";
import { inRows } from "./takes";

const WINDOWS = {
  small: { width: 1100, height: 700 },
  usual: { width: 1280, height: 800 },
  large: { width: 1920, height: 1080 },
};
const SPIN = { code: "highlights.clip.spin", params: { driver: "João Pedro Figueiredo" } };

const SCENES: Record<string, (snapshot: DirectorSnapshot) => unknown> = {
  waiting: (snapshot) =>
    Object.assign(snapshot, NOTHING_KNOWN, { unavailableReason: { code: "replay.notConnected" } }),
  race: () => {},
  replay(snapshot) {
    Object.assign(snapshot.replay, { onAir: true, sessionTime: snapshot.replay.sessionTime - 14 });
    const history = [20, 45, 71].map((seconds) => ({ at: 1_767_000_000_000 - seconds * 1000, text: SPIN }));
    snapshot.monitor.frozen = true;
    Object.assign(snapshot.auto, { active: true, mode: "replay", reason: SPIN, queued: 2, history });
  },
  mix: () => {},
};
type DirectorScene = keyof typeof SCENES | "error";

const directorCut = (scene: DirectorScene): Moment[] =>
  (["small", "usual", "large"] as const).map((window) => ({
    name: `director-${scene}-${window}`,
    at: "race",
    address: "",
    take: directorPage(scene, window),
  }));

export const DIRECTOR: readonly Moment[] = [
  ...(["waiting", "race", "replay", "mix", "error"] as const).flatMap(directorCut),
];

function directorPage(scene: DirectorScene, window: keyof typeof WINDOWS): Taking["take"] {
  return async (page, call, panelAddress) => {
    if (scene === "mix") await call("setDirectorCameraMix", { TV1: 40, Chopper: 25, TV2: 25, Cockpit: 10 });
    const standIn = createDirectorStandIn(SCENES[scene]);
    await page.setViewportSize(WINDOWS[window]);
    await standInForDirector(page, standIn);
    await page.goto(panelAddress);
    await page.locator('[data-page="directorCut"]').click();
    await page.locator("#pageDirectorCut .dc-reason").waitFor();
    if (scene === "mix") await page.locator(".dc-folds summary").first().click();
    const pictures: Buffer[] = [];
    for (const locale of LOCALES) {
      await page.locator("[data-language-select]").selectOption(locale);
      await page.locator(`html[lang="${locale}"]`).waitFor();
      if (scene === "error") standIn.refuse("replay.notReached");
      // The circuit loads, and buttons fade.
      await page.waitForTimeout(1200);
      pictures.push(await page.screenshot());
    }
    return inRows(page, pictures, WINDOWS[window], pictures.length);
  };
}
