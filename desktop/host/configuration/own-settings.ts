// What the operator has chosen himself, out of all settings. Only that is stored: a default that gets better then reaches everybody
// who never touched that very setting.

import { isDeepStrictEqual } from "node:util";
import type { Configuration } from "../../../contract/configuration";
import { isObject } from "../../../public/js/common/is-object";
import { inOrder } from "./changes";
import FIRST_DEFAULTS from "./first-defaults.json";
import { readConfiguration } from "./shape";

export const DEFAULTS = inOrder(readConfiguration({}));

/** The first files held every setting, and didn't say which of them nobody had chosen. */
const FIRST_VERSION = 1;
/** Until shortly before, a few were others. */
const STILL_EARLIER_DEFAULTS = {
  livepoints: { showDuration: 8 },
  regions: { trackmap3d: { position: { x: 1, y: 0, alignX: "right", alignY: "top" } } },
};

/** One choice, though it has several parts: whoever moves a region sideways wants it to keep its height. */
const AS_ONE: readonly string[] = ["position", "cameraMix"];

export function ownSettings(config: Configuration): object {
  return differing(config, DEFAULTS) ?? {};
}

/** Out of a file: one that holds every setting says what was usual then. They have yet to be put in order. */
export function allSettings({ version, config, defaults }: Record<string, unknown>): Configuration {
  const isFirst = !(Number(version) > FIRST_VERSION);
  const own = differing(config, isFirst ? FIRST_DEFAULTS : (defaults ?? {}));
  return readConfiguration(isFirst ? differing(own, STILL_EARLIER_DEFAULTS) : own);
}

/** Nothing where it is all the same. */
function differing(value: unknown, usual: unknown, name = ""): unknown {
  if (!isObject(value) || !isObject(usual) || AS_ONE.includes(name)) {
    return isDeepStrictEqual(value, usual) ? undefined : value;
  }
  const entries = Object.entries(value)
    .map(([key, each]) => [key, differing(each, usual[key], key)])
    .filter(([, each]) => each !== undefined);
  return entries.length > 0 ? Object.fromEntries(entries) : undefined;
}
