import { expect, test } from "vitest";
import { CEREMONY, openPodium } from "../workshop/podium-page";
import { openPage, startHost } from "./support";

interface Runtime {
  ready: boolean;
  hasRenderer: boolean;
  time: number;
  drivers: { country: string; countryName: string }[];
}

test("the film stands at any moment, forwards and backwards, and knows its drivers", async () => {
  const host = await startHost({ at: "practice+600" });
  const page = await openPage(host, "/podium/player.html", { width: 320, height: 180 });
  const podium = await openPodium(page, CEREMONY);
  const frame = page.frames()[1]!;
  const cards = () =>
    frame.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>(".podium-card")]
        .filter((card) => getComputedStyle(card).visibility === "visible")
        .map((card) =>
          [".firstname", ".surname", ".country-name"].map((part) => card.querySelector(part)?.textContent),
        ),
    );
  await podium.showAt(12);
  expect(await cards()).toEqual([
    ["Callum", "STRATHAIRN", "SCOTLAND"],
    ["Tiago", "VASCONCELOS", "BRAZIL"],
    ["Lea", "MONTFERRAND", "FRANCE"],
  ]);
  await podium.showAt(3);
  expect(await cards()).toEqual([]);
  const { ready, time, drivers } = await podium.runtime<Runtime>();
  expect({ ready, time }).toEqual({ ready: true, time: 3 });
  expect(drivers.map(({ country }) => country)).toEqual(["GB-SCT", "BR", "FR"]);
  expect(page.errors).toEqual([]);
});
