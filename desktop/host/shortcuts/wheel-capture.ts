// Waits for the operator to press one button twice, on whichever wheel or button box it may be.

import { WHEEL_RESTS_MS } from "../../../contract/bridge";
import { refuse } from "../refusal";
import { createButtonSearch } from "./button-search";
import type { CapturedButton } from "./shortcut";
import { type FindWheels, openAll } from "./wheel";
import { wheelButtonText } from "./wheel-button";

/** Some drivers never answer. */
const FOUND_WITHIN_MS = 3_000;
/** The operator has this long to find the button. */
const SEARCH_MS = 15_000;
export const CAPTURE_MS = WHEEL_RESTS_MS + SEARCH_MS;

export async function captureWheelButton(
  findWheels: FindWheels,
  startedAtMs: number,
  cancelled: AbortSignal,
): Promise<CapturedButton> {
  const wheels = await soon(findWheels()).catch(() => undefined);
  if (!wheels) return refuse("shortcuts.hidUnavailable");
  if (wheels.length === 0) return refuse("shortcuts.noWheel");

  const calibratedAtMs = startedAtMs + WHEEL_RESTS_MS;
  let end: (answer: CapturedButton) => void = () => {};
  const opened = openAll(wheels, (wheel) => {
    const search = createButtonSearch(calibratedAtMs);
    return (report) => {
      const button = search.take(report, performance.now());
      if (button) end({ ok: true, shortcut: wheelButtonText({ ...wheel, ...button }), label: wheel.product });
    };
  });
  const close = await soon(opened).catch(() => void opened.then((late) => late?.()));
  if (!close) return refuse("shortcuts.cannotOpenWheel");

  const answer = await new Promise<CapturedButton>((resolve) => {
    const leftMs = startedAtMs + CAPTURE_MS - performance.now();
    const deadline = setTimeout(() => end(refuse("shortcuts.noStableButton")), leftMs);
    end = (result) => {
      clearTimeout(deadline);
      resolve(result);
    };
    const cancel = () => end(refuse("shortcuts.captureCancelled"));
    if (cancelled.aborted) cancel();
    else cancelled.addEventListener("abort", cancel);
  });
  close();
  return answer;
}

function soon<Value>(value: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const deadline = setTimeout(() => reject(new Error("no answer")), FOUND_WITHIN_MS);
    value.then(resolve, reject).finally(() => clearTimeout(deadline));
  });
}
