// A button of a steering wheel, and its text in the configuration.

import { WHEEL_SHORTCUT_PREFIX } from "../../../contract/bridge";

/** Where the button stands in the wheel's reports. */
export interface ReportBit {
  byte: number;
  bit: number;
}

export interface WheelModel {
  vendorId: number;
  productId: number;
}

export interface WheelButton extends WheelModel, ReportBit {}

export function wheelButtonText({ vendorId, productId, byte, bit }: WheelButton): string {
  return `${WHEEL_SHORTCUT_PREFIX}${[vendorId, productId, byte, bit].join("/")}`;
}

export function readWheelButton(text: string): WheelButton | undefined {
  const numbers = /^(\d+)\/(\d+)\/(\d+)\/([0-7])$/.exec(text.slice(WHEEL_SHORTCUT_PREFIX.length));
  if (!numbers) return undefined;
  const [vendorId, productId, byte, bit] = numbers.slice(1).map(Number) as [number, number, number, number];
  return { vendorId, productId, byte, bit };
}

export function isDown(report: Uint8Array, { byte, bit }: ReportBit): boolean {
  return ((report[byte] ?? 0) & (1 << bit)) !== 0;
}
