// Random hands at two control panels.

import fc from "fast-check";
import { LOCALES } from "../../contract/bridge";
import { REGION_ITEMS, REGIONS, type RegionItem, TARGETS } from "../../contract/regions";
import { type Burst, MOMENTS } from "./hands";
import { type Deed, LASTING } from "./hands-deeds";
import { FILLED_PAGES } from "./hands-settings";

/**
 * The const type parameter keeps literals such as "callUp" as their own types, so the records
 * below fit the union of deeds without casts.
 */
const is = <const Value>(...values: readonly Value[]) => fc.constantFrom(...values);

const items = Object.values(REGION_ITEMS).flat() as RegionItem[];
const item = is(...items);
/**
 * Calling up leaves out "replay", while switching outputs and moving rows still draw from the full
 * list of items.
 */
const calledUp = is(...items.filter((name) => name !== "replay"));
const region = is(...REGIONS);
/**
 * Goes from 0 to 0.99 and never reaches 1, so Math.floor(share * length) stays a valid index: of
 * five entries, 0.99 gives 4.
 */
const share = fc.integer({ min: 0, max: 99 }).map((percent) => percent / 100);
/** Many people click everything twice. */
const presses = is(1, 1, 2);
/**
 * Repeats raise the odds: three of these ten are "Tab", so focus often moves on before something
 * is pressed.
 */
const KEYS = ["Tab", "Tab", "Tab", "Shift+Tab", "Enter", "Space", "ArrowDown", "ArrowLeft", "Escape", "End"];

/**
 * The weights add up to 35, so about 9 of 35 deeds fill in settings, and a reload comes about once
 * in 35.
 */
const deed: fc.Arbitrary<Deed> = fc.oneof(
  { weight: 4, arbitrary: fc.record({ does: is("callUp"), item: calledUp, presses }) },
  { weight: 3, arbitrary: fc.record({ does: is("takeOff"), item: is(...LASTING), presses }) },
  { weight: 2, arbitrary: fc.record({ does: is("takeControl"), presses }) },
  {
    weight: 9,
    arbitrary: fc.record({
      does: is("fillIn"),
      page: is(...FILLED_PAGES),
      from: share,
      entries: fc.array(share, { minLength: 1, maxLength: 4 }),
    }),
  },
  { weight: 3, arbitrary: fc.record({ does: is("switchOutput"), item, target: is(...TARGETS), presses }) },
  { weight: 2, arbitrary: fc.record({ does: is("dragRow"), item, onto: share }) },
  {
    weight: 2,
    arbitrary: fc.record({ does: is("stepRow"), item, key: is("ArrowUp", "ArrowDown"), times: is(1, 3) }),
  },
  { weight: 2, arbitrary: fc.record({ does: is("slideRegion"), region, slider: share, to: share }) },
  { weight: 1, arbitrary: fc.record({ does: is("dragRegion"), region, to: fc.tuple(share, share) }) },
  {
    weight: 2,
    arbitrary: fc.record({ does: is("turnTo"), page: is(...REGIONS, "highlights", "directorCut") }),
  },
  { weight: 1, arbitrary: fc.record({ does: is("speak"), language: is(...LOCALES) }) },
  { weight: 1, arbitrary: fc.record({ does: is("reload") }) },
  {
    weight: 1,
    arbitrary: fc.record({
      does: is("goByKeyboard"),
      keys: fc.array(is(...KEYS), { minLength: 3, maxLength: 9 }),
    }),
  },
  { weight: 2, arbitrary: fc.record({ does: is("pressAnything"), which: share, presses }) },
);

/**
 * Two of three deeds go to the first panel. The rest come from the second, so that both sometimes
 * change the same record, for which the promises then accept either outcome.
 */
export const anyBurst: fc.Arbitrary<Burst> = fc.record({
  at: is(...MOMENTS),
  isHostBusy: fc.boolean(),
  deeds: fc.array(fc.tuple(is("first", "first", "second"), deed), { minLength: 10, maxLength: 20 }),
});
