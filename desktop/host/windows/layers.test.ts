/*
 * Runs layerOf over a table of desktops, once for a window that needs the game and once for one
 * that doesn't. The two answers part only while the game's window is known but not in front.
 */
import { expect, test } from "vitest";
import { type Desktop, type Layer, layerOf } from "./layers";

/**
 * Handles are only compared with each other, so three different numbers will do.
 */
const [GAME, PANEL, OTHER] = [1n, 2n, 3n];

test.each<[string, Desktop, graphics: Layer, pageInUse: Layer]>([
  ["somebody races", { game: GAME, panel: PANEL, front: GAME }, "aboveAll", "aboveAll"],
  [
    "the control panel is open over the game",
    { game: GAME, panel: PANEL, front: PANEL },
    "aboveGame",
    "belowPanel",
  ],
  ["streaming software is", { game: GAME, panel: PANEL, front: OTHER }, "aboveGame", "aboveAll"],
  ["nobody knows the game's window", { game: undefined, panel: PANEL, front: OTHER }, "aboveAll", "aboveAll"],
  [
    "nor that, and the panel is open",
    { game: undefined, panel: PANEL, front: PANEL },
    "belowPanel",
    "belowPanel",
  ],
  ["nothing is in front", { game: undefined, panel: undefined, front: undefined }, "aboveAll", "aboveAll"],
])("where overlays lie while %s", (_, desktop, graphics, pageInUse) => {
  expect([layerOf(true, desktop), layerOf(false, desktop)]).toEqual([graphics, pageInUse]);
});
