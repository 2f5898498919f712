import { expect, test } from "vitest";
import { readPng } from "../desktop/host/cars/png";
import { startHost } from "./support/host";

test("a car comes in its driver's colours, and nothing but a car comes from its address", async () => {
  const { origin } = await startHost();
  const answers = ["E10600_E10600_E10600_27", "0A4FD0_0A4FD0_0A4FD0_27"].map(async (design) => {
    const answer = await fetch(`${origin}/cars/front/gt_${design}.png`);
    expect(answer.headers.get("content-type")).toBe("image/png");
    return readPng(Buffer.from(await answer.arrayBuffer()));
  });
  const [red, blue] = await Promise.all(answers);
  expect(red!.width).toBeGreaterThan(1000);
  expect([red!.data[3], redPixels(red!.data) > 10 * redPixels(blue!.data)]).toEqual([0, true]);

  for (const odd of [
    "gt_E10600_15171C_F2F2F2_1234",
    "gt_E10600_15171C_F2F2F2_%2e%2e",
    "gt_red_green_blue_7",
    "../gt_E10600_15171C_F2F2F2_7",
    "rocket_E10600_15171C_F2F2F2_7",
  ]) {
    expect([odd, (await fetch(`${origin}/cars/front/${odd}.png`)).status]).toEqual([odd, 404]);
  }
});

function redPixels(data: Uint8Array): number {
  let count = 0;
  for (let at = 0; at < data.length; at += 4) {
    if (data[at + 3]! > 200 && data[at]! > 120 && data[at + 1]! < 70 && data[at + 2]! < 70) count++;
  }
  return count;
}
