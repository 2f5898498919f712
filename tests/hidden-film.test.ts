import { expect, test } from "vitest";
import { openBridge, openBrowser, openFeed, startHost } from "./support/host";
import { openSource } from "./support/source";

interface FilmState {
  active: boolean;
  ready: boolean;
  elapsedMs: number;
}

/** Without a graphics card a picture may take longer than the film. Who has the picture is decided without it. */
const DRAW_NOTHING = `["drawArrays", "drawElements", "drawArraysInstanced", "drawElementsInstanced"].forEach((call) => {
  film.WebGL2RenderingContext.prototype[call] = () => {};
})`;

test("the streamer leaves the film for another scene, and finds it where it is by then", async () => {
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

  // On another scene, viewers have the race. Back on the first one, they have missed what they have missed.
  const [{ elapsedMs }, sinceMs] = [(await film())!, Date.now()];
  await source.sleep();
  await expect.poll(statusOfTower).toBe("open");
  await source.wake();
  await expect.poll(statusOfTower).toBe("blocked-by-intro");
  const missedMs = (await film())!.elapsedMs - elapsedMs;
  expect(Math.abs(missedMs - (Date.now() - sinceMs))).toBeLessThan(1500);
  await source.close();
});
