// Finds what nobody can read in the control panel. Runs in its page, so it stands on nothing outside of itself.

/**
 * On every page, also with the settings of each graphic open. What can be scrolled into sight is no fault, and neither is a text that
 * its tooltip says in full.
 */
export function unreadTexts(): string[] {
  const faults = new Set<string>();
  /** What shows only a part of its content. Thousands of texts ask for the same few. */
  const clips = new Map<Element, { box: DOMRect; scrolls: boolean } | undefined>();
  const pen = document.createElement("canvas").getContext("2d")!;
  look("sidebar", document.querySelector(".sidebar")!);
  for (const item of document.querySelectorAll<HTMLElement>(".nav-item")) {
    item.click();
    const page = document.querySelector(".page.visible")!;
    look(item.dataset["page"]!, page);
    const settings = ".overlay-config-btn:enabled";
    for (const at of page.querySelectorAll(settings).keys()) {
      page.querySelectorAll<HTMLElement>(settings)[at]!.click();
      look(item.dataset["page"]!, page);
    }
  }
  return [...faults];

  function look(name: string, place: Element): void {
    clips.clear();
    const complain = (text: string, fault: string) =>
      faults.add(`${name}: "${text.trim().slice(0, 60)}" ${fault}`);
    const texts = document.createTreeWalker(place, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
      if (node instanceof Text) return NodeFilter.FILTER_ACCEPT;
      // A clip's tooltip tells in a sentence what its row says.
      const isPassedOver = (node as Element).matches("select, .unseen, [hidden], tr[title]");
      return isPassedOver ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP;
    });
    while (texts.nextNode()) {
      const text = texts.currentNode as Text;
      const isInTooltip = text
        .parentElement!.closest<HTMLElement>("[title]")
        ?.title.includes(text.data.trim());
      const fault = !isInTooltip && faultOf(text);
      if (fault) complain(text.data, fault);
    }
    for (const list of place.querySelectorAll("select")) {
      const choice = list.selectedOptions[0]?.text ?? "";
      if (list.checkVisibility() && !list.title && !hasRoomFor(choice, list))
        complain(choice, "is cut in its list");
    }
    const pages = document.querySelector("#pages")!;
    if (pages.scrollWidth > pages.clientWidth) complain("", "is wider than the window");
  }

  function faultOf(text: Text): string | undefined {
    const holder = text.parentElement!;
    if (!holder.checkVisibility({ visibilityProperty: true })) return undefined;
    const range = document.createRange();
    range.selectNodeContents(text);
    const { left, right, top, bottom } = range.getBoundingClientRect();
    let seen = { left, right, top, bottom };
    for (let around: Element | null = holder; around; around = around.parentElement) {
      const clip = clipOf(around);
      if (!clip) continue;
      const { box, scrolls } = clip;
      const isInside =
        seen.left > box.left - 2 &&
        seen.right < box.right + 2 &&
        seen.top > box.top - 4 &&
        seen.bottom < box.bottom + 4;
      if (!isInside && !scrolls) return `is cut by ${nameOf(around)}`;
      seen = {
        left: Math.max(seen.left, box.left),
        right: Math.min(seen.right, box.right),
        top: Math.max(seen.top, box.top),
        bottom: Math.min(seen.bottom, box.bottom),
      };
      if (seen.right - seen.left < 2 || seen.bottom - seen.top < 2) return undefined;
    }
    const above = document.elementFromPoint((seen.left + seen.right) / 2, (seen.top + seen.bottom) / 2);
    const isOnTop = !above || above.contains(holder) || holder.contains(above);
    return isOnTop ? undefined : `is covered by ${nameOf(above)}`;
  }

  function clipOf(around: Element) {
    if (!clips.has(around)) {
      const { overflowX, overflowY } = getComputedStyle(around);
      const isOpen = overflowX === "visible" && overflowY === "visible";
      const scrolls = overflowX === "auto" || overflowY === "auto";
      clips.set(around, isOpen ? undefined : { box: around.getBoundingClientRect(), scrolls });
    }
    return clips.get(around);
  }

  function hasRoomFor(choice: string, list: HTMLSelectElement): boolean {
    const { font, paddingLeft, paddingRight } = getComputedStyle(list);
    pen.font = font;
    const room = list.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    return pen.measureText(choice).width <= room + 1;
  }

  function nameOf({ id, className, tagName }: Element): string {
    return id ? `#${id}` : `${tagName.toLowerCase()}.${className}`;
  }
}
