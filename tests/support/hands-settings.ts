// Where the operator finds each setting, how he changes it, and what has to be stored then.

import { isRegionItem, regionOf } from "../../contract/regions";
import { allControls, MIRROR_CONTROLS } from "../../desktop/ui/mirrors/mirror-controls";
import { CONTROLS } from "../../desktop/ui/settings/cards";
import { type Control, fieldRule, storedName } from "../../desktop/ui/settings/controls";
import type { Hand } from "./hands-promises";
import type { OpenedPage } from "./host";
import { openSettings, turnTo } from "./panel";

const mirrors = [...allControls(MIRROR_CONTROLS.browser), ...allControls(MIRROR_CONTROLS.streamlabs)];
const controls = [...CONTROLS, ...mirrors];

/** The settings of each graphic, and the pages that have some of their own. */
export const FILLED_PAGES = [...new Set(controls.map(({ section }) => section))];
export type FilledPage = (typeof FILLED_PAGES)[number];

/** Changes one after the other, from a share of them on. Gives in words what was done. */
export async function fillIn(hand: Hand, page: FilledPage, from: number, entries: readonly number[]) {
  const { panel } = hand;
  if (isRegionItem(page)) await openSettings(panel, regionOf(page), page);
  else await turnTo(panel, page);
  const within = controls.filter(({ section }) => section === page);
  // A share of 0.5 over nine controls starts at index 4, and each entry then takes the next
  // control.
  const first = Math.floor(from * within.length);
  const done: string[] = [];
  for (const [at, entry] of entries.entries()) {
    const control = within[first + at];
    // Entries that reach past the last control of the page are dropped; they do not start over at
    // the top.
    if (!control) continue;
    const setting = holderOf(panel, control);
    // Some are hidden or dimmed until another one makes use of them.
    if (!(await setting.isVisible()) || (await setting.isDisabled())) continue;
    // The kind picks the setter that fits, but the compiler cannot tie the two together, hence the
    // cast.
    done.push(`${control.id} ${await SETTERS[control.kind](hand, control as never, entry)}`);
  }
  // Empty when no control could be changed, and the deed still counts as done.
  return done.join(", ");
}

const byId = (panel: OpenedPage, id: string) => panel.locator(`#${id}`);
const holderOf = (panel: OpenedPage, { id }: Control) => byId(panel, id);
/**
 * Needs a share below 1, or it would read past the end. Of the nine texts below, 0.5 picks the one
 * at 4, "0".
 */
const one = <Value>(values: readonly Value[], share: number) => values[Math.floor(share * values.length)]!;

/** Without those that a field of numbers does not take. */
const TYPED = ["7", "12", "30", "640", "0", "-5", "2.5", "99999999", ""];

type Setters = {
  [Kind in Control["kind"]]: (
    hand: Hand,
    control: Extract<Control, { kind: Kind }>,
    share: number,
  ) => Promise<string>;
};

const SETTERS: Setters = {
  async number(hand, control, share) {
    const text = one(TYPED, share);
    const field = holderOf(hand.panel, control);
    await field.fill(text);
    // Leaving the field and reading it happen in one go within the page, so this is the value it
    // holds right after its blur handlers have run.
    const shown = await field.evaluate((input: HTMLInputElement) => {
      input.blur();
      return Number(input.value);
    });
    const rule = fieldRule(control);
    // A rule without limits leaves the range open, so the comparisons below hold for any number.
    const { min = -Infinity, max = Infinity } = rule.kind === "number" ? rule : {};
    const typed = Number(text);
    // The empty text needs its own test, because Number("") is 0 and would pass as a typed zero.
    const isAsTyped = text !== "" && Number.isInteger(typed) && typed >= min && typed <= max;
    // In a range of 0 to 100, "30" has to be stored as 30. "640" has to be stored as whatever the
    // field shows after it is left, and that must lie within the range.
    promise(
      hand,
      control,
      (stored) => stored === (isAsTyped ? typed : shown) && shown >= min && shown <= max,
    );
    return `"${text}"`;
  },
  async switch(hand, control, share) {
    const presses = share < 0.5 ? 1 : 2;
    const wasOn = await hand.press(`#${control.id}`, presses);
    // One press or two have to end alike, at the opposite of what the switch showed.
    promise(hand, control, (stored) => stored === !wasOn);
    return `${wasOn ? "off" : "on"} with ${presses} clicks`;
  },
  async list(hand, control, share) {
    const list = holderOf(hand.panel, control);
    const offered = await list
      .locator("option:enabled")
      .evaluateAll((options) => options.map((option) => (option as HTMLOptionElement).value));
    const value = one(offered, share);
    await list.selectOption(value);
    // Options carry text, so a stored number is compared as text.
    promise(hand, control, (stored) => String(stored) === value);
    return `"${value}"`;
  },
  async slider(hand, control, share) {
    const slider = holderOf(hand.panel, control);
    // Three steps in from either end, so that the value usually differs from the plain minimum or
    // maximum.
    await slider.press(share < 0.5 ? "Home" : "End");
    const key = share < 0.5 ? "ArrowRight" : "ArrowLeft";
    for (let step = 0; step < 3; step++) await slider.press(key);
    const shown = Number(await slider.inputValue());
    // A zoom is shown in percent and stored as a factor: 110 on the slider stands for 1.1. The
    // small tolerance is needed as 1.1 * 100 is not exactly 110 in floating point.
    const factor = control.shows === "zoom" ? 100 : 1;
    promise(hand, control, (stored) => Math.abs(Number(stored) * factor - shown) < 0.01);
    return `to ${shown}`;
  },
  async sessions(hand, control, share) {
    const boxes = await holderOf(hand.panel, control).locator("input").all();
    const box = one(boxes, share);
    const isOn = !(await box.isChecked());
    await box.setChecked(isOn);
    // The same rounding as in `one`, so this is the index of the box just changed. It finds the
    // stored value by position, which relies on the boxes standing in the order of the stored
    // keys.
    const session = Math.floor(share * boxes.length);
    promise(hand, control, (stored) => Object.values(stored as object)[session] === isOn, session);
    return `${session} ${isOn}`;
  },
  async colour(hand, control, share) {
    const colour = one(["#12AB56", "#000000", "#FFFFFF"], share);
    // Filled in as lower case but expected in upper case: "#12ab56" has to be stored as "#12AB56".
    await holderOf(hand.panel, control).fill(colour.toLowerCase());
    promise(hand, control, (stored) => stored === colour);
    return colour;
  },
  async sound(hand, control) {
    // Only the way back to the default is tried, so the promise is the control's own default path.
    await byId(hand.panel, control.defaultId).click();
    promise(hand, control, (stored) => stored === control.defaultPath);
    return "default";
  },
};

function promise(
  hand: Hand,
  control: Control,
  isKept: (stored: unknown) => boolean,
  part: string | number = "",
): void {
  // A plain setting has its section as the record, a reel's has section and reel, and a session
  // has section and name. Two people who change different plain settings of one section thus
  // release each other's promises. Session 0 still counts as a part, since it is compared with the
  // empty text.
  const { section, reel } = control;
  const name = storedName(control);
  // The host takes a reel's settings only as a whole, and so the sessions of a graphic.
  const record = [section, reel ?? (part !== "" && name)].filter(Boolean).join(" ");
  // The stored value is looked up when the outcome is checked, not now, and for a reel one level
  // deeper.
  hand.promise(record, `${name} ${part}`, ({ config }) => {
    const stored = config[section] as unknown as Record<string, unknown>;
    return isKept((reel ? (stored[reel] as typeof stored) : stored)[name]);
  });
}
