// The keyboard and the steering wheels of this PC.

import { loadPackage } from "../optional-packages";
import type { Wheel } from "./wheel";

export async function hearKeys(onKey: (key: string, isDown: boolean) => void): Promise<void> {
  const { uIOhook, UiohookKey } = (await loadPackage("uiohook-napi")).default;
  const names = new Map(Object.entries(UiohookKey).map(([name, code]) => [code, name]));
  // A number alone would be the name of a digit.
  const nameOf = (code: number) => names.get(code) ?? `key ${code}`;
  uIOhook.on("keydown", ({ keycode }) => onKey(nameOf(keycode), true));
  uIOhook.on("keyup", ({ keycode }) => onKey(nameOf(keycode), false));
  uIOhook.start();
}

/** Joysticks, gamepads and other controllers, and whatever is made for simulations. Never keyboards. */
const CONTROLLERS = Object.freeze({ page: 1, usages: Object.freeze([4, 5, 8]) });
const SIMULATION_PAGE = 2;

export async function findWheels(): Promise<Wheel[]> {
  const hid = (await loadPackage("node-hid")).default;
  const devices = await hid.devicesAsync();
  return devices
    .filter(
      ({ path, usagePage, usage = 0 }) =>
        path &&
        (usagePage === SIMULATION_PAGE ||
          (usagePage === CONTROLLERS.page && CONTROLLERS.usages.includes(usage))),
    )
    .map(({ path, vendorId, productId, product = "" }) => ({
      vendorId,
      productId,
      product: product.trim(),
      async open(onReport, onLost) {
        const device = await hid.HIDAsync.open(path!);
        device.on("data", onReport);
        device.on("error", onLost);
        return () => void device.close().catch(() => {});
      },
    }));
}
