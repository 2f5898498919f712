import { expect, test } from "vitest";
import { bundleForPage } from "../workshop/bundle.mjs";
import { openPage } from "./support/host";
import { startStage } from "./support/stage";

declare const film: typeof import("three") &
  typeof import("../public/broadcast/intro-3/ribbon") &
  typeof import("../public/broadcast/intro-3/scene-uniforms");
declare const pictures: typeof import("../public/broadcast/intro/circuit-pictures") &
  typeof import("../public/broadcast/intro/demo-model") &
  typeof import("../public/broadcast/intro/typography");

test("where a lap crosses itself in the film, its later part lies whole over the earlier one", async () => {
  const script = await bundleForPage({
    stdin: {
      contents: `export { Camera, Scene, Texture, Vector2, WebGLRenderer } from "three";
        export { createRibbon } from "./public/broadcast/intro-3/ribbon";
        export { createSceneUniforms } from "./public/broadcast/intro-3/scene-uniforms";`,
      resolveDir: ".",
    },
    globalName: "film",
  });
  const stage = await startStage();
  const page = await openPage(stage, "/css/type.css", { width: 320, height: 180 });
  await page.addScriptTag({ content: script });
  const sectors = await page.evaluate(() => {
    // An eight around the middle of the frame, which it crosses after a quarter and three quarters of the lap.
    const arc = Array.from({ length: 400 }, (_, i) => i / 400);
    const points = arc.map((lap): [number, number] => {
      const angle = 2 * Math.PI * (lap + 0.25);
      return [802 + 500 * Math.sin(angle), 449 + 60 * Math.sin(2 * angle)];
    });
    const uniforms = film.createSceneUniforms();
    uniforms.time.value = 10;
    uniforms.draw.value = uniforms.sectors.value = 1;
    const glass = {
      glassBackground: { value: new film.Texture() },
      glassViewport: { value: new film.Vector2(1, 1) },
    };
    const data = { points, arc, turns: [], labels: [] };
    const ribbon = film.createRibbon(data, uniforms, glass, { sectors: [0, 0.5, 1], zones: [] });
    const renderer = new film.WebGLRenderer();
    renderer.setSize(1604, 898);
    renderer.render(new film.Scene().add(ribbon), new film.Camera());
    const context = renderer.getContext();
    const pixels = new Uint8Array(4 * 24 * 4);
    context.readPixels(790, 447, 24, 4, context.RGBA, context.UNSIGNED_BYTE, pixels);
    const seen = new Set<string>();
    // The first sector is red, the second one blue.
    for (let at = 0; at < pixels.length; at += 4)
      seen.add(pixels[at]! > pixels[at + 2]! ? "first" : "second");
    return [...seen];
  });
  expect(sectors).toEqual(["second"]);
});

test("no accent of the circuit's name hangs down from the sky as the film leaves", async () => {
  const script = await bundleForPage({
    stdin: {
      contents: `export { wallPicture, WALL_PICTURE } from "./public/broadcast/intro/circuit-pictures";
        export { demoModel } from "./public/broadcast/intro/demo-model";
        export { loadFonts } from "./public/broadcast/intro/typography";`,
      resolveDir: ".",
    },
    globalName: "pictures",
  });
  const page = await openPage(await startStage(), "/css/type.css");
  await page.addScriptTag({ content: script });
  const darkest = await page.evaluate(async () => {
    await pictures.loadFonts();
    const model = pictures.demoModel();
    const { width, seen } = pictures.WALL_PICTURE;
    const wall = pictures.wallPicture({ ...model, track: { ...model.track, shortName: "Aragón" } });
    return Math.min(...wall.getImageData(0, seen, width, 1).data);
  });
  expect(darkest).toBeGreaterThan(200);
});
