// What an operator does in the control panel, and what he finds there.

import type { Locator } from "playwright-core";
import type { Region, RegionItem } from "../../contract/regions";
import type { OpenedPage } from "./host";

/** Of the sidebar: a region, or a page such as "highlights". */
export async function turnTo(panel: OpenedPage, page: string): Promise<void> {
  await panel.locator(`.nav-item[data-page="${page}"]`).click();
}

/** A graphic's row in the display order of its region. */
export function rowOf(panel: OpenedPage, item: RegionItem): Locator {
  return panel.locator(`.overlay-order-item[data-key="${item}"]`);
}

/** Opens the settings of a graphic, if they are not open already. */
export async function openSettings(panel: OpenedPage, region: Region, item: RegionItem): Promise<void> {
  await turnTo(panel, region);
  const button = rowOf(panel, item).locator(".overlay-config-btn");
  if ((await button.getAttribute("aria-expanded")) !== "true") await button.click();
}

/** Types into a field and confirms it. */
export async function enter(field: Locator, text: string): Promise<void> {
  await field.fill(text);
  await field.press("Enter");
}

export async function chooseLanguage(panel: OpenedPage, language: string): Promise<void> {
  await panel.locator("[data-language-select]").selectOption(language);
}

/** Presses a button that asks for a file, and gives it this one. */
export async function chooseFile(
  panel: OpenedPage,
  button: string,
  file: { name: string; mimeType: string; buffer: Buffer },
): Promise<void> {
  const choice = panel.waitForEvent("filechooser");
  await panel.locator(button).click();
  await (await choice).setFiles(file);
}

/** The line at the foot of the window, once it says this. */
export async function seeNotice(panel: OpenedPage, text: string): Promise<void> {
  await panel.getByRole("alert").getByText(text).waitFor();
}

export async function isOn(panel: OpenedPage, toggle: string): Promise<boolean> {
  return (await panel.locator(toggle).getAttribute("aria-pressed")) === "true";
}

/** The whole configuration, as the host has stored it. */
export function storedSettings(panel: OpenedPage) {
  return panel.evaluate(() => window.api.getConfig());
}
