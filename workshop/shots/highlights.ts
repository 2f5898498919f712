// The page on which highlights are worked.

import { LOCALES } from "../../contract/bridge";
import { chequered, inRace, type Moment, type Taking } from "./moment";
import { inRows } from "./takes";

const PANEL = { width: 1100, height: 700 };

const highlights = (name: string, at: string, ...what: Parameters<typeof highlightsPage>): Moment => ({
  name: `highlights-${name}`,
  at,
  // The panel's own.
  address: "",
  take: highlightsPage(...what),
});

export const HIGHLIGHTS: readonly Moment[] = [
  highlights("empty", "practice+900", "#hlEmptyState"),
  highlights("full", inRace(chequered + 100), "#hlTableCard"),
  highlights("scanning", "recording", ".hl-status-dot.scanning", "#hlBtnScan"),
];

/** The Highlights page in every language, once it shows this. */
function highlightsPage(shown: string, press?: string): Taking["take"] {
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
