// What the operator has chosen himself, out of all settings. Only that is stored: a default that gets better then reaches everybody
// who never touched that very setting.

import { isDeepStrictEqual } from "node:util";
import type { Configuration } from "../../../contract/configuration";
import { isObject } from "../../../public/js/common/is-object";
import { inOrder } from "./changes";
import { readConfiguration } from "./shape";

export const DEFAULTS = inOrder(readConfiguration({}));

/** One choice, though it has several parts: whoever moves a region sideways wants it to keep its height. */
const AS_ONE: readonly string[] = ["position", "cameraMix"];

export function ownSettings(config: Configuration): object {
  return differing(config, DEFAULTS) ?? {};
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
