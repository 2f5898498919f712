// The port to steering wheels, button boxes and whatever else with buttons a driver plugs in.

import type { WheelModel } from "./wheel-button";

export interface Wheel extends WheelModel {
  product: string;
  /** Fails when another program has the wheel for itself. Answers how to close it. */
  open(onReport: (report: Uint8Array) => void, onLost: () => void): Promise<() => void>;
}

/** Fails where the system hides its devices. */
export type FindWheels = () => Promise<Wheel[]>;

/** Answers how to close them, or nothing when none could be opened. */
export async function openAll(
  wheels: readonly Wheel[],
  listenTo: (wheel: Wheel) => (report: Uint8Array) => void,
  onLost: () => void = () => {},
): Promise<(() => void) | undefined> {
  const results = await Promise.allSettled(wheels.map((wheel) => wheel.open(listenTo(wheel), onLost)));
  const closes = results.flatMap((result) => (result.status === "fulfilled" ? [result.value] : []));
  if (closes.length === 0) return undefined;
  return () => {
    for (const close of closes) close();
  };
}
