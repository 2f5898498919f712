// What people write and bring themselves, first with a fault in each file: the panel says what to do, and everything comes on air as soon
// as it is mended.

import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { LOCALES } from "../contract/bridge";
import { weekendMoment } from "../desktop/host/simulator/simulated-weekend";
import { openPage, openPanel } from "./support/host";
import { newDataFolder, SimulatorByHand, startOwnHost } from "./support/own-host";
import { chooseLanguage, turnTo } from "./support/panel";
import { unreadTexts } from "./support/unread-texts";

const RACE = 2;
const LOGO = readFileSync("public/images/iRacing-Inline-BW-White.png");
const FILES: [name: string, wrong: string, right: string | Buffer][] = [
  ["logos/leagues/77.png", "\0\0\0\x18ftypheic", LOGO],
  ["seasons/league-77-5.json", '{\n "races": [\n  { "round": 1 "track": "Spa" } ] }', '{ "races": [] }'],
];

test("each file with a fault is told with what to do, until it is mended", async () => {
  const dataFolder = newDataFolder();
  const write = (name: string, content: string | Buffer) => {
    mkdirSync(dirname(join(dataFolder, name)), { recursive: true });
    writeFileSync(join(dataFolder, name), content);
  };
  for (const [name, wrong] of FILES) write(name, wrong);
  const simulator = new SimulatorByHand();
  const host = await startOwnHost(simulator, dataFolder);
  let time = 900;
  let told = "";
  const drive = setInterval(() => {
    const { telemetry, sessionText } = weekendMoment(RACE, (time += 0.06), 8);
    const text = sessionText.replace("LeagueID: 0", "LeagueID: 77").replace("SeasonID: 0", "SeasonID: 5");
    simulator.listeners.onFrame(text === told ? { telemetry } : { telemetry, sessionText: text });
    told = text;
  }, 60);
  try {
    const tower = await openPage(host, "/left.html?target=obs");
    const panel = await openPanel(host, { width: 800, height: 700 });
    const said = async (region: string) => {
      await turnTo(panel, region);
      return panel.locator(`#${region}Troubles`).innerText();
    };
    await expect.poll(() => said("left")).toMatch(/77\.png can't be shown .* save it as a PNG/);
    await expect.poll(() => said("fullscreen")).toMatch(/Line 3 of .*league-77-5\.json: A comma/);
    for (const language of LOCALES) {
      await chooseLanguage(panel, language);
      await panel.locator(`html[lang="${language}"]`).waitFor();
      expect(await panel.evaluate(unreadTexts), language).toEqual([]);
    }

    for (const [name, , right] of FILES) write(name, right);
    await expect.poll(() => panel.evaluate(() => window.api.getTroubles())).toEqual({});
    const logo = tower.frameLocator("iframe").locator('#seriesLogo[src^="/logos/leagues/77?"]');
    await logo.waitFor({ timeout: 20_000 });
    const first = await logo.getAttribute("src");

    // Another one in its place comes by itself.
    write("logos/leagues/77.png", readFileSync("public/assets/branding/tarvel-logo-light.png"));
    await expect.poll(() => logo.getAttribute("src")).not.toBe(first);

    // Seasons are written after the evening.
    clearInterval(drive);
    simulator.listeners.onConnection(false);
    write(FILES[1]![0], FILES[1]![1]);
    await expect.poll(() => said("fullscreen")).toMatch(/league-77-5\.json: A comma/);
  } finally {
    clearInterval(drive);
  }
});
