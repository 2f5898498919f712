// Times, counts and states of the Highlights page in the operator's language.

import type { StateText } from "../answers";
import { serverText } from "../configuration";
import { i18n, t } from "../i18n";

/** How long a clip is. */
export function secondsText(seconds = 0): string {
  return `${i18n.formatNumber(seconds, { minimumFractionDigits: 1, maximumFractionDigits: 1 })}s`;
}

/** "62:05": minutes never turn into hours. */
export function hlFmtTime(seconds: number): string {
  const whole = Math.floor(seconds || 0);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
}

/** Nothing counts as many, in every language. */
export const hlCount = (key: string, count: number, params: Record<string, unknown> = {}): string =>
  t(`${key}.${count === 1 ? "one" : "other"}`, { ...params, count });

export const hlSpeedText = (value: unknown): string => `${i18n.formatNumber(Number(value))}×`;

export function hlText(text: StateText): string {
  if (!text) return "";
  if ("message" in text) return serverText(text.message);
  const params = Object.entries(text.params ?? {}).map(([name, value]) => [
    name,
    typeof value === "object" && value !== null ? serverText(value) : value,
  ]);
  return t(text.key, Object.fromEntries(params));
}
