// The pictures in README.md and docs/. They are kept in the repository, so each is taken only for whoever asks for it by its name.

import { DEFAULT_PORT } from "../../contract/feed";
import { BROADCAST_PATH } from "./broadcast";
import { chequered, green, inRace, type Moment, region } from "./moment";
import { stingers } from "./stingers";
import { tableFilm } from "./tables";
import { frameOf } from "./takes";

const FOLDER = "docs/pictures";
const TABLE = { width: 1280, height: 720 };
/** Each table stands complete by then. */
const STANDING_MS = 12_000;

export const DOCS: readonly Moment[] = [
  {
    // The camera is on the car that lies behind the graphics.
    name: "on-air",
    keptAs: `${FOLDER}/on-air.jpg`,
    at: inRace(green + 525),
    address: BROADCAST_PATH,
    // Its tag stays until a busy machine has taken the picture.
    prepare: (call) => call("setNametagConfig", { showDuration: 60 }),
    async take(page) {
      await frameOf(page, "nametag").getByText("ADEBANJO").first().waitFor({ timeout: 90_000 });
      await page.waitForTimeout(3500);
      return page.screenshot();
    },
  },
  // As the panel opens.
  panelPage("region-page", inRace(green + 525), "fullscreen", "#fullscreenOrderList", 920),
  panelPage("highlights-page", inRace(chequered + 100), "highlights", "#hlTableCard"),
  {
    name: "lap-card",
    keptAs: `${FOLDER}/lap-card.jpg`,
    at: inRace(green + 500),
    address: region("fullscreen"),
    ...stingers([700, 2500, 3330], [{ kind: "lap", lap: 12 }]),
  },
  {
    name: "season-table",
    keptAs: `${FOLDER}/season-table.jpg`,
    at: inRace(green - 60),
    address: region("fullscreen"),
    ...tableFilm("Championship", [STANDING_MS], TABLE),
  },
  {
    name: "season-rounds",
    keptAs: `${FOLDER}/season-rounds.jpg`,
    at: inRace(green - 60),
    address: region("fullscreen"),
    ...tableFilm("PointsByRound", [STANDING_MS], TABLE),
  },
];

/** A page of the control panel, once it has this. Readers see the port that Tarvel has on their own PC. */
function panelPage(name: string, at: string, button: string, shown: string, height = 700): Moment {
  return {
    name,
    keptAs: `${FOLDER}/${name}.jpg`,
    at,
    address: "",
    size: { width: 1100, height },
    async take(page) {
      await page.locator(`[data-page="${button}"]`).click();
      await page.locator(shown).filter({ visible: true }).waitFor({ timeout: 60_000 });
      await page.waitForTimeout(1500);
      await page.evaluate((port) => {
        const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
        while (texts.nextNode()) {
          const text = texts.currentNode as Text;
          if (text.data.includes(location.port)) text.data = text.data.replace(location.port, port);
        }
      }, String(DEFAULT_PORT));
      return page.screenshot();
    },
  };
}
