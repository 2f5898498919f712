import { expect, test, vi } from "vitest";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { createEntryList } from "./entry-list";

const sessionOf = (...names: string[]) => {
  const Drivers = names.map((UserName, at) => ({ CarIdx: at, CarNumber: `${at}`, UserName }));
  return { DriverInfo: { Drivers } } as unknown as SessionInfoRecord;
};

test("whoever comes late is told of, and nothing else that changes in the session", () => {
  const tell = vi.fn();
  const entries = createEntryList(tell);
  for (const names of [["Ana"], ["Ana"], ["Ana", "Bo"], ["Ana", "Bo"]]) entries.follow(sessionOf(...names));
  expect(tell.mock.calls.map(([drivers]) => drivers.length)).toEqual([1, 2]);
  expect(entries.drivers.at(-1)).toEqual({ carNumber: "1", name: "Bo" });
});
