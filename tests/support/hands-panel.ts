// What a control panel says, control by control. Both functions run in its page, so they stand on nothing outside of themselves.

/** What two panels of the same host have to say alike, whatever was opened, typed or pressed in them. */
export function whatItSays(): Record<string, string> {
  const says: Record<string, string> = {};
  const ofOnePanel = "#inputBrowserUrl, #inputStreamlabsCode, #btnStreamlabsReveal";
  // The settings of graphics wait outside of the pages until somebody opens them.
  const settings = ":is(input, select, output, .toggle)[id]";
  for (const control of document.querySelectorAll<HTMLInputElement>(`${settings}:not(${ofOnePanel})`)) {
    const { id, type, checked, value, ariaPressed } = control;
    says[id] = type === "checkbox" ? String(checked) : (ariaPressed ?? value);
  }
  for (const row of document.querySelectorAll<HTMLElement>(".overlay-order-item")) {
    const item = row.dataset["key"]!;
    says[`place of ${item}`] = String([...row.parentElement!.children].indexOf(row));
    says[`${item} is on air`] = String(row.classList.contains("on-air"));
    for (const button of row.querySelectorAll<HTMLElement>("[data-target], .overlay-fixed-btn"))
      says[`${item}: ${button.dataset["target"] ?? "pinned"}`] = button.ariaPressed!;
  }
  for (const frame of document.querySelectorAll<HTMLElement>(".region-monitor-item.selected"))
    says[`place of ${frame.closest(".page")!.id}`] = frame.style.cssText;
  for (const text of document.querySelectorAll<HTMLElement>("h1, h2, label"))
    if (text.dataset["i18n"]) says[text.dataset["i18n"]] = text.textContent;
  return says;
}

/** What keeps its hands off, or looks as if something were still going on. */
export function whatIsStuck(): string[] {
  const stuck = "[inert], .starting, .dragging, .drag-over, .overlay-show-now-btn:disabled";
  return [...document.querySelectorAll<HTMLElement>(stuck)].map(
    (part) =>
      `${part.closest<HTMLElement>("[data-key]")?.dataset["key"] ?? ""} ${part.className} ${part.textContent.slice(0, 40)}`,
  );
}
