import { expect, test } from "vitest";
import type { LivePositionsRecord } from "../../../contract/positions";
import { createPositionsPace } from "./positions-pace";

test("the seconds of a clock on screen are all as long", () => {
  const isDue = createPositionsPace();
  const changes: number[] = [];
  let shown = Number.NaN;
  for (let sessionTime = 100; sessionTime < 110; sessionTime += 1 / 16) {
    const meta = { sessionTime, sessionTimeRemain: 999.7 - sessionTime };
    if (!isDue({ positions: [], meta } as unknown as LivePositionsRecord)) continue;
    const second = Math.floor(meta.sessionTimeRemain);
    if (second !== shown) changes.push(sessionTime);
    shown = second;
  }
  const lengths = changes.slice(2).map((time, at) => time - changes[at + 1]!);
  expect(Math.max(...lengths) - Math.min(...lengths)).toBeLessThanOrEqual(1 / 16);
});
