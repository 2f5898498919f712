// What hurried people do at a control panel, and what each of their deeds promises.

import type { Locale } from "../../contract/bridge";
import { type Region, type RegionItem, regionOf, type Target } from "../../contract/regions";
import type { Hand } from "./hands-promises";
import { type FilledPage, fillIn } from "./hands-settings";
import { hearAnswers, seeSettings } from "./hands-window";
import type { OpenedPage } from "./host";
import { chooseLanguage, rowOf, turnTo } from "./panel";

/**
 * Plain data, with shares from 0 up to 1 in place of indices: how many rows, sliders or buttons
 * there are is known only once the panel shows them, so each share is turned into an index when
 * the deed is done.
 */
export type Deed =
  | { does: "callUp"; item: RegionItem; presses: number }
  | { does: "takeOff"; item: RegionItem; presses: number }
  | { does: "takeControl"; presses: number }
  | { does: "fillIn"; page: FilledPage; from: number; entries: number[] }
  | { does: "switchOutput"; item: RegionItem; target: Target; presses: number }
  | { does: "dragRow"; item: RegionItem; onto: number }
  | { does: "stepRow"; item: RegionItem; key: "ArrowUp" | "ArrowDown"; times: number }
  | { does: "slideRegion"; region: Region; slider: number; to: number }
  | { does: "dragRegion"; region: Region; to: [number, number] }
  | { does: "turnTo"; page: string }
  | { does: "speak"; language: Locale }
  | { does: "reload" }
  | { does: "goByKeyboard"; keys: string[] }
  | { does: "pressAnything"; which: number; presses: number };

type Deeds = {
  /**
   * Mapped over the names in the union, so a deed added there does not compile until it has a
   * function here, and each function gets only its own fields.
   */
  [Name in Deed["does"]]: (hand: Hand, deed: Extract<Deed, { does: Name }>) => Promise<string | undefined>;
};

/** Gives in words what was done, or nothing where it could not be. */
export const doDeed = (hand: Hand, deed: Deed) => DEEDS[deed.does](hand, deed as never);

const DEEDS: Deeds = {
  async callUp(hand, { item, presses }) {
    await turnTo(hand.panel, regionOf(item));
    await hearAnswers(hand.panel);
    const button = showNow(hand.panel, item);
    // Undefined tells the desk that nothing was done, and the deed is then left out of its record.
    return (await button.isEnabled()) ? pressShowNow(hand, item, presses) : undefined;
  },

  async takeOff(hand, { item, presses }) {
    const { panel } = hand;
    await turnTo(panel, regionOf(item));
    await hearAnswers(panel);
    const button = showNow(panel, item);
    // Both locators have to match the same element: a button that is pressed in but still disabled
    // does not count as on yet.
    const isOn = button.and(panel.locator("[aria-pressed=true]:enabled"));
    // There has to be something to take off, so an item that is off is called up first.
    if ((await isOn.count()) === 0 && (await button.isEnabled())) await button.click();
    // The host either puts it on air or refuses. Waiting for whichever comes first keeps a refusal
    // from running into a timeout; if neither comes, the wait fails and the desk turns that into a
    // complaint.
    await isOn.or(refusal(panel, item)).first().waitFor();
    return (await isOn.count()) > 0 ? pressShowNow(hand, item, presses) : undefined;
  },

  async takeControl({ panel, press, promise }, { presses }) {
    await hearAnswers(panel);
    await turnTo(panel, "directorCut");
    const toggle = panel.locator(".dc-toggle");
    const director = panel.locator(".dc-toggle.active:enabled");
    if (await toggle.isDisabled()) return undefined;
    // The director is taken over first, and the presses that count start only from a toggle that
    // is active and enabled again.
    if (!(await director.isVisible())) await toggle.click();
    await director.waitFor();
    await press(".dc-toggle", presses);
    // Does not depend on the number of presses: a second quick click has to mean the same as the
    // first, not undo it.
    promise("director", "", ({ isDirecting }) => !isDirecting);
    return `takes control from the director with ${presses} clicks`;
  },

  fillIn: async (hand, { page, from, entries }) =>
    `sets in "${page}": ${await fillIn(hand, page, from, entries)}`,

  async switchOutput({ panel, press, promise }, { item, target, presses }) {
    const region = regionOf(item);
    await turnTo(panel, region);
    const wasOn = await press(`[data-key="${item}"] [data-target="${target}"]`, presses);
    // The target is the part, so switching the same item in another target leaves this promise
    // standing. With wasOn true the stored value has to be false, after one click or two.
    promise(
      `outputs of ${item}`,
      target,
      ({ config }) => config.regions[region].items[item]![target] !== wasOn,
    );
    return `switches "${item}" ${wasOn ? "off" : "on"} in "${target}" with ${presses} clicks`;
  },

  async dragRow({ panel, promise }, { item, onto }) {
    const region = regionOf(item);
    await turnTo(panel, region);
    const order = await shownOrder(panel, region);
    // A share of 0.5 over five rows gives 2, the third row.
    const place = Math.floor(onto * order.length);
    const other = rowOf(panel, order[place]! as RegionItem);
    // Nobody scrolls with the button held, and the list is not as high as the window.
    await other.scrollIntoViewIfNeeded();
    await rowOf(panel, item).locator(".overlay-item-label").dragTo(other);
    // The dragged row takes the index of the row it is dropped on. In a, b, c, dragging a onto c
    // has to put a at 2, and dragging c onto a has to put c at 0.
    promiseOrder(promise, region, item, place);
    return `drags "${item}" onto "${order[place]}"`;
  },

  async stepRow({ panel, promise }, { item, key, times }) {
    const region = regionOf(item);
    await turnTo(panel, region);
    // Read before any key is pressed, since the expected place is counted from where the row
    // stood.
    const order = await shownOrder(panel, region);
    if (order.length === 1) return undefined;
    await rowOf(panel, item).focus();
    for (let press = 0; press < times; press++) await panel.keyboard.press(key);
    const place = order.indexOf(item) + (key === "ArrowUp" ? -times : times);
    // Rows stop at either end: from index 3 of five, three times ArrowDown would give 6, which is
    // cut to 4.
    promiseOrder(promise, region, item, Math.min(Math.max(place, 0), order.length - 1));
    return `moves "${item}" with ${times} ${key}`;
  },

  async slideRegion({ panel, promise }, { region, slider, to }) {
    await turnTo(panel, region);
    const sliders = panel.locator(".page.visible .region-display-settings .slider");
    const one = sliders.nth(Math.floor(slider * (await sliders.count())));
    // Only the half that the share lies in matters. The slider goes to one end and then four steps
    // back, so it normally rests inside its range.
    await one.press(to < 0.5 ? "Home" : "End");
    for (let step = 0; step < 4; step++) await one.press(to < 0.5 ? "ArrowRight" : "ArrowLeft");
    // Promises what the slider shows, so neither its range nor its step has to be known here.
    const shown = Number(await one.inputValue());
    const id = (await one.getAttribute("id"))!;
    // The control's id decides where the value is stored: "Obs" anywhere in it means obs,
    // otherwise game, and "Scale" at its end means scale, otherwise opacity.
    const target = id.includes("Obs") ? "obs" : "game";
    const property = id.endsWith("Scale") ? "scale" : "opacity";
    promise(region, id, ({ config }) => config.regions[region][property][target] === shown);
    return `slides ${id} to ${shown}`;
  },

  async dragRegion({ panel }, { region, to: [x, y] }) {
    await turnTo(panel, region);
    const frame = panel.locator(".page.visible .region-monitor-item.selected");
    const monitor = panel.locator(".page.visible .region-monitor-canvas");
    await frame.hover();
    // The shares are measured from the monitor's corner: with x at 0.5 and a width of 400, the
    // pointer ends 200 pixels to the right of it. No promise is given for this deed, so only the
    // comparison of the two panels can find fault with its result.
    const { width, height, ...corner } = (await monitor.boundingBox())!;
    await panel.mouse.down();
    await panel.mouse.move(corner.x + x * width, corner.y + y * height, { steps: 4 });
    await panel.mouse.up();
    return `drags region "${region}" to ${x}, ${y}`;
  },

  async turnTo({ panel }, { page }) {
    // This calls the imported function, not this method, since a method's name is not in scope in
    // its own body.
    await turnTo(panel, page);
    return `turns to "${page}"`;
  },

  async speak({ panel, promise }, { language }) {
    await chooseLanguage(panel, language);
    promise("language", "", (outcome) => outcome.language === language);
    return `speaks ${language}`;
  },

  async reload({ panel }) {
    // A reload drops whatever the page still waits for, so the answers are heard first.
    await hearAnswers(panel);
    await panel.reload();
    await seeSettings(panel);
    return "reloads the page";
  },

  async goByKeyboard({ panel, settle }, { keys }) {
    // The keys go to whatever has the focus and may change any setting. Earlier promises are
    // therefore checked and dropped now, or a change made here would look like a broken one.
    await settle();
    const pressed: string[] = [];
    for (const key of keys) {
      const endsTarvel = () => document.activeElement?.closest("#btnQuit, #notice") !== null;
      // Asked again before each Enter or Space, because the keys before it may have moved the
      // focus onto the quit button or into the notice. Such a key is skipped, and the others still
      // follow.
      if (["Enter", "Space"].includes(key) && (await panel.evaluate(endsTarvel))) continue;
      await panel.keyboard.press(key);
      pressed.push(key);
    }
    return `presses ${pressed.join(", ")}`;
  },

  async pressAnything({ panel, settle }, { which, presses }) {
    await settle();
    const all = panel.locator(".page.visible :is(button, input[type=checkbox]):enabled:visible");
    const one = all.nth(Math.floor(which * (await all.count())));
    // Named before the click, which may change the label or take the button away.
    const named = await one.evaluate((button) => button.ariaLabel ?? (button.id || button.textContent));
    await one.click({ clickCount: presses, delay: 60 });
    return `presses "${named}" with ${presses} clicks`;
  },
};

const showNow = (panel: OpenedPage, item: RegionItem) => rowOf(panel, item).locator(".overlay-show-now-btn");

/** The button itself, which then says why. */
const refusal = (panel: OpenedPage, item: RegionItem) =>
  showNow(panel, item).and(panel.locator("[title]:not([title=''], .active)"));

/** These stay until somebody has looked, on the slowest machine too. */
export const LASTING = ["championship", "pointsbyround", "raceresults"] as const satisfies RegionItem[];

async function pressShowNow({ panel, press, complain }: Hand, item: RegionItem, presses: number) {
  // What the button showed at the click decides which of the two outcomes is expected below.
  const wasOn = await press(`[data-key="${item}"] .overlay-show-now-btn`, presses);
  const done = `${wasOn ? "takes off" : "calls up"} "${item}" with ${presses} clicks`;
  // The host answers in turn, so it has heard of every click by then.
  const airTime = await panel.evaluate(async (name) => (await window.api.getAirTimes())[name], item);
  const isRefused = async () => (await refusal(panel, item).count()) > 0;
  // Other graphics may have gone off by themselves by now, so being off proves something only for
  // the lasting ones.
  const isLasting = (LASTING as readonly string[]).includes(item);
  if (wasOn && airTime?.canEnd) complain(`${done}, and it is on air`);
  // A refusal is a proper answer too, so it is looked for before complaining that the item is off.
  if (!wasOn && !airTime && isLasting && !(await isRefused())) complain(`${done}, and it is off`);
  return done;
}

const shownOrder = (panel: OpenedPage, region: Region) =>
  panel
    .locator(`#${region}OrderList .overlay-order-item`)
    .evaluateAll((rows) => rows.map((row) => (row as HTMLElement).dataset["key"]!));

function promiseOrder(promise: Hand["promise"], region: Region, item: RegionItem, place: number): void {
  // One part for the whole order, so a later move in the same region replaces this promise: moving
  // another row may shift this one.
  promise(`order of ${region}`, "", ({ config }) => config.layout[region].order.indexOf(item) === place);
}
