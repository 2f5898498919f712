import { expect, test } from "vitest";
import { openBridge, openBrowser, openFeed, startHost } from "./support/host";
import { openSource } from "./support/source";

interface FilmState {
  active: boolean;
  ready: boolean;
  durationMs: number;
}

/** Without a graphics card a picture may take longer than the film's end. Who has the picture is decided without it. */
const DRAW_NOTHING = `["drawArrays", "drawElements", "drawArraysInstanced", "drawElementsInstanced"].forEach((call) => {
  film.WebGL2RenderingContext.prototype[call] = () => {};
})`;

test("the streamer leaves the film five seconds before its end, and the tower is on air at once", async () => {
  const host = await startHost({ at: "practice+600" });
  const panel = await openBridge(host);
  const tower = openFeed(host, "tower");
  const statusOfTower = () =>
    (tower.last("RegionState")?.["regions"] as { left: { status: string } } | undefined)?.left.status;
  const address = `${host.origin}/fullscreen.html?target=obs`;
  const source = await openSource(await openBrowser(), address, { width: 320, height: 180 });
  const inFilm = (code: string) =>
    source.evaluate(`((film) => ${code})(document.querySelector("iframe[title=intro]")?.contentWindow)`);
  const film = () => inFilm("film?.__introState?.()") as Promise<FilmState | undefined>;
  await expect.poll(film).toBeTruthy();
  await inFilm(DRAW_NOTHING);
  const switchOn = (obs: boolean) =>
    panel.call("setRegionItemOutputs", "fullscreen", "intro", { game: false, obs });

  // Switched off while it is being prepared, and on again: its page can draw it all the same.
  await panel.call("showOverlayNow", "intro");
  await expect.poll(film).toMatchObject({ active: true, ready: false });
  await switchOn(false);
  await expect.poll(film).toMatchObject({ active: false });
  await switchOn(true);
  await panel.call("showOverlayNow", "intro");
  await expect.poll(statusOfTower).toBe("blocked-by-intro");

  const { durationMs } = (await film())!;
  await inFilm(`void film.__introPreview({ elapsedMs: ${durationMs - 5000} })`);
  await expect.poll(film, { interval: 20 }).toMatchObject({ active: true, ready: true });
  await source.sleep();
  // The host's own clock would wait for the page's last pictures, and that would take longer.
  await expect.poll(statusOfTower, { timeout: 8000 }).toBe("open");
  await source.close();
});
