import { expect, test } from "vitest";
import { createQueue, inSlices } from "./taking-turns";

test("others have their turn during long work, and what is queued comes after it", async () => {
  const happened: string[] = [];
  function* longWork() {
    for (let piece = 0; piece < 10; piece++) {
      const endsMs = performance.now() + 10;
      while (performance.now() < endsMs);
      yield;
    }
    happened.push("work is done");
  }
  const inTurn = createQueue();
  inTurn(() => inSlices(longWork(), () => happened.push("pause")));
  inTurn(() => {
    happened.push("frame");
  });
  setImmediate(() => happened.push("page"));
  await expect.poll(() => happened).toContain("frame");
  expect(happened.filter((one) => one !== "pause")).toEqual(["page", "work is done", "frame"]);
  expect(happened[0]).toBe("pause");
});
