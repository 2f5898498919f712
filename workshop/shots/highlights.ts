// Pictures of the highlights: the page on which they are worked, and what name tags do in their scenes.

import type { Page } from "playwright-core";
import { LOCALES } from "../../contract/bridge";
import type { ClipType } from "../../contract/highlights";
import { frameOf, inRows, type Taking } from "./takes";

const PANEL = { width: 1100, height: 700 };
/** Where the tag stands in the picture. */
const TAG_CLIP = { x: 480, y: 950, width: 960, height: 130 };

/** The Highlights page in every language, once it shows this. */
export function highlightsPage(shown: string, press?: string): Taking["take"] {
  return async (page) => {
    await page.setViewportSize(PANEL);
    await page.locator('[data-page="highlights"]').click();
    if (press) await page.locator(press).click();
    const pictures: Buffer[] = [];
    for (const locale of LOCALES) {
      await page.locator("[data-language-select]").selectOption(locale);
      await page.locator(`html[lang="${locale}"]`).waitFor();
      await page.locator(shown).waitFor({ timeout: 60_000 });
      // Buttons fade, and the list of drivers is filled anew.
      await page.waitForTimeout(600);
      pictures.push(await page.screenshot());
    }
    return inRows(page, pictures, PANEL, pictures.length);
  };
}

/**
 * The tag at these seconds of a Dynamic scene, in which it comes at 0.5 and leaves at 3; in an overtake's there are two. The
 * host holds the scene at each moment.
 */
export function tagInClip(type: ClipType, seconds: readonly number[]): Taking {
  return {
    prepare: (call) =>
      call("setHighlightsConfig", {
        dynamic: { graphics: true, audioEnabled: false, audioPath: "", volume: 0 },
      }),
    async take(page, _, panelAddress) {
      const panel = await page.context().browser()!.newPage();
      await panel.goto(panelAddress);
      const pictures: Buffer[] = [];
      // The first one only brings the tag into its region.
      for (const second of [1.5, ...seconds]) {
        await holdScene(panel, type, second);
        await frameOf(page, "nametag").waitForFunction(
          () => getComputedStyle(document.documentElement).opacity === "1",
        );
        await page.waitForTimeout(pictures.length === 0 ? 1500 : 300);
        pictures.push(await page.screenshot({ clip: TAG_CLIP }));
      }
      await panel.close();
      pictures.shift();
      return inRows(page, pictures, TAG_CLIP, 2);
    },
  };
}

async function holdScene(panel: Page, type: ClipType, second: number): Promise<void> {
  await panel.evaluate(
    async ([type, second]) => {
      const { api } = window;
      if ((await api.getReelPlayer()).phase !== "paused") {
        await api.highlightsGenerate("dynamic");
        const list = await api.highlightsGetClips();
        const clip = list.ok && list.clips.find((scene) => scene.type === type);
        if (!clip) throw new Error(`No scene of ${type}`);
        await api.hlPlaybackStart({ clipId: clip.id });
        await api.hlPlaybackPause();
      }
      const { clipElapsed } = await api.getReelPlayer();
      await api.hlPlaybackSeek({ seconds: second - clipElapsed });
    },
    [type, second] as const,
  );
}
