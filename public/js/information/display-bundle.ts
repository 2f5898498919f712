// Every page hears of all notices that stand, and takes its own.

import type { InformationDisplay, NoticeDisplay } from "../../../contract/feed";
import { INFORMATION_KINDS, type InformationKind } from "../../../contract/regions";
import { isObject } from "../common/is-object";

/** Whoever reads notices from outside looks for their kinds here. */
export { INFORMATION_KINDS };

export type InformationDisplayRecord = {
  [Kind in InformationKind]: NoticeDisplay<Kind> & { kind: Kind };
}[InformationKind];

export function selectInformationDisplay(
  message: InformationDisplay | null | undefined,
  kind: string | null,
): InformationDisplayRecord | null {
  if (!INFORMATION_KINDS.some((known) => known === kind)) return null;
  if (!isObject(message) || message.clear === true || !isObject(message.displays)) return null;
  // What the message says outside the notices holds for all of them.
  const { displays, ...shared } = message;
  const display = displays[kind as InformationKind];
  if (!isObject(display)) return null;
  // Some notices say nothing but that they are there.
  const { payload = {} } = display;
  return { ...display, payload, ...shared, kind } as InformationDisplayRecord;
}
