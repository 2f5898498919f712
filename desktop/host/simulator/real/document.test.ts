/*
 * Puts raw bytes through documentText and checks the readable text, the missing car setup and the
 * event's number.
 */
import { expect, test } from "vitest";
import { readSessionText } from "../session-text";
import { documentText, eventNumber } from "./document";

// In the second row 0x8A is not valid UTF-8, so the Windows table answers: 0x8A - 0x80 = 10, the
// place of Š.
test.each([
  ["one byte a letter", Buffer.from("Inês Carvalhal", "latin1"), "Inês Carvalhal"],
  ["one byte a letter, as only Windows has them", Buffer.from("8A696D6F6E208EE16B", "hex"), "Šimon Žák"],
  ["UTF-8", Buffer.from("Zeynep Karadağlı"), "Zeynep Karadağlı"],
  ["UTF-8 twice over", Buffer.from(Buffer.from("Teodor Vasquéz").toString("latin1")), "Teodor Vasquéz"],
])("a name in %s", (_, name, shown) => {
  // A shorter text leaves the old one's tail behind its zero byte.
  expect(documentText(Buffer.concat([name, Buffer.from("\0left over from a longer text")]))).toBe(shown);
});

test("the car's setup stays out, whatever stands in it", () => {
  const text = documentText(
    Buffer.from(`---
WeekendInfo:
 TrackID: 47
 SubSessionID: 60123456

DriverInfo:
 DriverCarIdx: 3

CarSetup:
 UpdateCount: 3
 2nd-gear [ratio]: 13/35
  ???
...
`),
  );
  expect(readSessionText(text)).toEqual({
    WeekendInfo: { TrackID: 47, SubSessionID: 60123456 },
    DriverInfo: { DriverCarIdx: 3 },
  });
  expect(eventNumber(text)).toBe(60123456);
});
