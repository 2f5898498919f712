import { expect, test } from "vitest";
import { readSessionText } from "./session-text";

test("names, numbers and colours stay text, whatever they look like", () => {
  const record = readSessionText(`---
DriverInfo:
 DriverCarIdx: 3
 Drivers:
 - CarIdx: 3
   UserName: Null
   TeamName: Loud: "Fast" # 1
   Initials: NO
   CarNumber: "07"
   CarNumberRaw: 2007
   CarClassColor: 0x123456
   CarDesignStr: 8,111111,222222,00e500
 - CarIdx: 4
   UserName: Émile\u2028O'Brien
   TeamName:
   CarNumber: 7
...
`);
  expect(record).toEqual({
    DriverInfo: {
      DriverCarIdx: 3,
      Drivers: [
        {
          CarIdx: 3,
          UserName: "Null",
          TeamName: 'Loud: "Fast" # 1',
          Initials: "NO",
          CarNumber: "07",
          CarNumberRaw: 2007,
          CarClassColor: "0x123456",
          CarDesignStr: "8,111111,222222,00e500",
        },
        { CarIdx: 4, UserName: "Émile\u2028O'Brien", TeamName: null, CarNumber: "7" },
      ],
    },
  });
});

test.each([
  ["nothing", ""],
  ["no record", "just a line"],
  ["a broken list", "SessionInfo: [1, 2"],
  ["a cut-off document", "WeekendInfo:\n TrackID: 9001\n   TrackName: x\n- 3"],
])("unreadable text has no record: %s", (_, text) => {
  expect(readSessionText(text)).toBeUndefined();
});
