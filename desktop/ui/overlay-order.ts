// The list of a region's graphics in the order in which they come on screen. It knows nothing of the host: every press
// and every drop is reported, and the next drawing shows what became of it.

import type { Outputs } from "../../contract/configuration";
import { type Region, TARGETS, type Target } from "../../contract/regions";
import { isObject } from "../../public/js/common/is-object";
import type { Translate } from "../i18n/translator";
import { clear, element } from "./dom";

export interface OrderItem {
  enabled?: boolean;
  /** Plays between two pictures, so it can be neither pinned nor called up. */
  transition: boolean;
  outputs: Outputs;
}
export interface OrderOptions<Item extends OrderItem = OrderItem> {
  region: Region;
  order: unknown;
  fixed: Record<string, boolean>;
  /** The item whose settings are open. */
  configured?: string | null;
  items: Record<string, Item>;
  labels: Record<string, string>;
  /** Otherwise the page's own. */
  translate?: Translate;
}
export interface OrderReport<Item extends OrderItem = OrderItem> {
  region: Region;
  items?: Record<string, Item>;
  fixed?: Record<string, boolean>;
  order?: string[];
}
export interface ItemChoice {
  region: Region;
  key: string;
}

/** The stored order as far as it names known items, each once, followed by the items that it lacks. */
export function normalizedOrder(order: unknown, labels: Record<string, string>): string[] {
  const known = isObject(labels) ? Object.keys(labels) : [];
  const stored = Array.isArray(order) ? order.filter((key) => known.includes(key)) : [];
  return [...new Set([...stored, ...known])];
}

/** Takes the place that the other one had: dragged down it lands behind it, dragged up before it. */
export function movedTo(order: readonly string[], dragged: string, other: string): string[] | null {
  const from = order.indexOf(dragged);
  const to = order.indexOf(other);
  if (from < 0 || to < 0 || from === to) return null;
  const moved = order.filter((key) => key !== dragged);
  moved.splice(to, 0, dragged);
  return moved;
}

export function render<Item extends OrderItem>(
  container: HTMLElement | null,
  options: OrderOptions<Item>,
  onChange?: (report: OrderReport<Item>) => void,
  onShowNow?: (choice: ItemChoice) => void,
  onConfigure?: (choice: ItemChoice) => void,
): void {
  if (!container) return;
  const order = normalizedOrder(options.order, options.labels);
  const translate = options.translate ?? globalThis.window?.t ?? ((key) => key);
  const list: OrderList<Item> = { ...options, order, onChange, onShowNow, onConfigure, translate };
  const focused = focusedPlace(container);
  clear(container);
  container.append(...order.map((key) => createRow(list, key)));
  if (focused) container.querySelector<HTMLElement>(focused)?.focus({ preventScroll: true });
}

/** What every row is made of, and whom it tells of a press. */
interface OrderList<Item extends OrderItem> extends OrderOptions<Item> {
  order: readonly string[];
  onChange?: (report: OrderReport<Item>) => void;
  onShowNow?: (choice: ItemChoice) => void;
  onConfigure?: (choice: ItemChoice) => void;
  translate: Translate;
}

function createRow<Item extends OrderItem>(list: OrderList<Item>, key: string): HTMLElement {
  const { region, labels, translate } = list;
  const label = labels[key]!;
  const isTransition = list.items[key]?.transition === true;
  const row = element(
    "li",
    {
      className: "overlay-order-item",
      draggable: true,
      dataset: { key, region },
      attributes: {
        "aria-label": label,
        tabindex: 0,
        "aria-keyshortcuts": "ArrowUp ArrowDown",
      },
    },
    [
      element("span", {
        className: "overlay-drag-handle",
        text: "☰",
        title: translate("regions.order.drag"),
        attributes: { "aria-hidden": true },
      }),
      element("span", {
        className: "overlay-item-label",
        text: label,
        attributes: { id: labelId(region, key) },
      }),
      ...TARGETS.map((target) => outputButton(list, key, target)),
      isTransition ? null : pinButton(list, key),
      configureButton(list, key),
      isTransition ? null : showNowButton(list, key),
    ],
  );
  followDragging(list, row, key);
  followArrowKeys(list, row, key);
  return row;
}

const labelId = (region: Region, key: string) => `${region}-${key}-label`;

/** Every row has the same buttons, and whoever hears them needs to know whose they are. */
function nameOfButton<Item extends OrderItem>(list: OrderList<Item>, key: string, text: string): string {
  return list.translate("regions.order.outputAria", { name: list.labels[key], target: text });
}

function outputButton<Item extends OrderItem>(
  list: OrderList<Item>,
  key: string,
  target: Target,
): HTMLElement {
  const { region, items, translate, onChange } = list;
  const isOn = items[key]?.outputs[target] === true;
  const text = translate(`regions.target.${target}`);
  return rowButton(
    `btn-sm overlay-output-btn${isOn ? " active" : ""}`,
    {
      text,
      dataset: { target },
      attributes: { "aria-pressed": isOn, "aria-label": nameOfButton(list, key, text) },
    },
    () => {
      const item = items[key];
      if (!item) return;
      const outputs = { ...item.outputs, [target]: !isOn };
      onChange?.({ region, items: { [key]: { ...item, outputs } } });
    },
  );
}

function pinButton<Item extends OrderItem>(list: OrderList<Item>, key: string): HTMLElement {
  const { region, fixed, items, translate, onChange } = list;
  const isPinned = fixed[key] === true;
  const { game, obs } = items[key]?.outputs ?? {};
  const text = translate("regions.order.pin");
  const button = rowButton(
    `btn-sm overlay-fixed-btn${isPinned ? " active" : ""}`,
    {
      text,
      title: translate("regions.order.pinTitle"),
      attributes: { "aria-pressed": isPinned, "aria-label": nameOfButton(list, key, text) },
    },
    () => onChange?.({ region, fixed: { ...fixed, [key]: !isPinned } }),
  );
  button.disabled = !game && !obs;
  return button;
}

function configureButton<Item extends OrderItem>(list: OrderList<Item>, key: string): HTMLElement {
  const { region, configured, labels, translate, onConfigure } = list;
  const isOpen = configured === key;
  const text = translate("regions.order.settings");
  return rowButton(
    `btn-sm overlay-config-btn${isOpen ? " active" : ""}`,
    {
      text,
      title: translate("overlays.drawerTitle", { name: labels[key] }),
      attributes: { "aria-expanded": isOpen, "aria-label": nameOfButton(list, key, text) },
    },
    () => onConfigure?.({ region, key }),
  );
}

function showNowButton<Item extends OrderItem>(list: OrderList<Item>, key: string): HTMLElement {
  const { region, translate, onShowNow } = list;
  return rowButton(
    "btn-sm btn-live overlay-show-now-btn",
    // What it says after a press is heard too, so whose it is stands apart from its text.
    { text: translate("regions.order.showNow"), attributes: { "aria-describedby": labelId(region, key) } },
    () => onShowNow?.({ region, key }),
  );
}

function followDragging<Item extends OrderItem>(list: OrderList<Item>, row: HTMLElement, key: string): void {
  row.addEventListener("dragstart", ({ dataTransfer }) => {
    row.classList.add("dragging");
    if (!dataTransfer) return;
    dataTransfer.effectAllowed = "move";
    dataTransfer.setData("text/plain", key);
  });
  row.addEventListener("dragend", () => row.classList.remove("dragging"));
  row.addEventListener("dragover", (event) => {
    event.preventDefault();
    row.classList.add("drag-over");
  });
  row.addEventListener("dragleave", () => row.classList.remove("drag-over"));
  row.addEventListener("drop", (event) => {
    event.preventDefault();
    row.classList.remove("drag-over");
    move(list, event.dataTransfer?.getData("text/plain") ?? "", key);
  });
}

function followArrowKeys<Item extends OrderItem>(list: OrderList<Item>, row: HTMLElement, key: string): void {
  row.addEventListener("keydown", (event) => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!step || event.target !== row) return;
    event.preventDefault();
    move(list, key, list.order[list.order.indexOf(key) + step] ?? "");
  });
}

function move<Item extends OrderItem>(list: OrderList<Item>, dragged: string, other: string): void {
  const moved = movedTo(list.order, dragged, other);
  if (moved) list.onChange?.({ region: list.region, order: moved });
}

function rowButton(
  className: string,
  properties: Parameters<typeof element>[1],
  onPress: () => void,
): HTMLButtonElement {
  const button = element("button", { ...properties, type: "button", className });
  button.addEventListener("click", onPress);
  return button;
}

/** Each drawing makes the rows anew, and whoever works by keyboard stays where they were. */
function focusedPlace(container: HTMLElement): string | null {
  const focused = document.activeElement;
  const row = focused?.closest<HTMLElement>(".overlay-order-item");
  if (!focused || !row || !container.contains(row)) return null;
  const place = `[data-key="${CSS.escape(row.dataset["key"] ?? "")}"]`;
  if (focused === row) return place;
  const { target } = (focused as HTMLElement).dataset;
  const kind = [...focused.classList].find((name) => name.startsWith("overlay-"));
  return `${place} .${kind}${target ? `[data-target="${target}"]` : ""}`;
}

export const OverlayOrder = Object.freeze({ normalizedOrder, render });
