// Reads what the pole card is to show. Others write times, tyres and drivers as people do, and later news brings only what has changed.

import type { PolePositionShow, ShownDriver } from "../../../contract/feed";
import type { SectorTimes } from "../../../contract/positions";
import { isObject } from "../common/is-object";
import { splitDriverName } from "../driver-format";
import { TYRE_LETTERS, TYRE_TABLE } from "../driver-format-core";

type Written = Record<string, unknown>;

const UNKNOWN = "—";
const LONGEST_NAME = 80;
const LONGEST_SECTOR_S = 600;
const STATUSES = ["purple", "green", "yellow"] as const;

/** `before`: the same pole as it was told until now. */
export function normalizePresentation(show: PolePositionShow, before?: PolePositionShow): PolePositionShow {
  const given = show as unknown as Written;
  const listed = (name: "sectors" | "sectorStatuses") =>
    (Array.isArray(given[name]) ? given[name] : (before?.[name] ?? [])) as unknown[];
  return {
    ...before,
    ...show,
    driver: normalizeDriver(before ? changed(before.driver!, given["driver"]) : (given["driver"] ?? given)),
    lapTime: lapSeconds(given["lapTime"] ?? before?.lapTime) ?? 0,
    sectors: [0, 1, 2].map((at) => sectorSeconds(listed("sectors")[at])) as SectorTimes,
    sectorStatuses: [0, 1, 2].map((at) => {
      const status = wordOf(listed("sectorStatuses")[at]).toLowerCase();
      return STATUSES.find((known) => known === status) ?? "";
    }),
    tyreLetter: normalizeTyre(given["tyreLetter"] ?? before?.tyreLetter),
  };
}

function changed(driver: ShownDriver, news: unknown): Written {
  const told = isObject(news) ? news : {};
  return {
    ...driver,
    ...told,
    colors: { ...driver.colors, ...(isObject(told["colors"]) && told["colors"]) },
  };
}

function normalizeDriver(given: unknown): ShownDriver {
  const told = (isObject(given) ? given : {}) as Partial<ShownDriver> & { country?: string };
  const name = String(told.name || told.lastName || UNKNOWN).slice(0, LONGEST_NAME);
  const { first, last } = splitDriverName(name);
  const colors = { primary: null, secondary: null, tertiary: null };
  return {
    carIdx: -1,
    ...told,
    name,
    firstName: told.firstName || first,
    lastName: told.lastName || last,
    flairName: told.flairName || told.country || "",
    colors: isObject(told.colors) ? { ...colors, ...told.colors } : colors,
  };
}

/** Of "1:05.3" or "1:12,051" as well as of a number. */
function lapSeconds(value: unknown): number | undefined {
  const text = wordOf(value).replace(",", ".");
  if (typeof value === "string" && text.includes(":")) {
    const [, minutes, seconds, fraction = ""] = /^(\d{1,3}):(\d{1,2})(?:\.(\d{1,3}))?$/.exec(text) ?? [];
    return Number(seconds) < 60 ? Number(`${60 * Number(minutes) + Number(seconds)}.${fraction}`) : undefined;
  }
  const number = Number(value);
  return number > 0 && number < Number.POSITIVE_INFINITY ? number : undefined;
}

function sectorSeconds(value: unknown): number | null {
  const seconds = Number(wordOf(value).replace(",", "."));
  return seconds > 0 && seconds < LONGEST_SECTOR_S ? seconds : null;
}

function normalizeTyre(value: unknown): string {
  const word = wordOf(value).toUpperCase();
  if (word === "INTERMEDIATE") return "I";
  return TYRE_LETTERS.find((letter) => letter === word || TYRE_TABLE[letter].name === word) ?? "";
}

function wordOf(value: unknown): string {
  return String(value ?? "").trim();
}
