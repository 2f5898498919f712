/*
 * Checks the stored flag page as plain text against the keys of `FLAG_CODES`, and separately runs
 * small SVG drawings through `simplifiedDrawing`, comparing the resulting markup character for
 * character.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { FLAG_CODES } from "./codes";
import { simplifiedDrawing } from "./drawing";

test("the flag store has every flair once, in order, and nothing that copies could confuse", () => {
  const page = readFileSync("public/js/tower/flags.html", "utf8");
  // A flag whose opening markup differs at all is not matched, so it shows up as a wrong count
  // below.
  const names = [...page.matchAll(/<div class="flag" FlairName="([^"]*)"><svg viewBox="0 0 640 480">/g)].map(
    ([, name]) => name!.replace("&amp;", "&"),
  );
  expect(names.length).toBe(241);
  expect(names.slice(0, 2)).toEqual(["iRacing", "iRacing"]);
  // After the two leading entries, 239 names must follow the default sort, which puts capitals
  // before small letters.
  expect(names.slice(2)).toEqual(Object.keys(FLAG_CODES).sort());
  // Ids hold for a whole document, so a repeated one would make references find the first copy's
  // element.
  expect(page).not.toMatch(/\bid=|url\(|href=/);
  expect(page.length).toBeLessThan(700_000);
});

// In the first case, x = 0 becomes (0 + 5) * 2 = 10, and the width 10 * 2 = 20.
test.each<[string, string, string]>([
  [
    "copies stand where they are referred to",
    '<defs><path id="a" fill="#ffff00" d="M0 0h10v10H0z"/></defs><g transform="scale(2)"><use xlink:href="#a" x="5"/></g>',
    '<path fill="#ff0" d="M10 0h20v20h-20z"/>',
  ],
  [
    "a gradient becomes its middle colour",
    '<linearGradient id="a"><stop stop-color="#000"/><stop stop-color="#fff"/></linearGradient><path fill="url(#a)" d="M0 0h9v9z"/>',
    '<path fill="#808080" d="M0 0h9v9z"/>',
  ],
  [
    "neighbours of one colour share a path, but shapes that overlap could cut a hole",
    '<path d="M0 0h9v9z"/><path d="M20 0h9v9z"/><path d="M5 0v9h9z"/>',
    '<path d="M0 0h9v9zM20 0h9v9z"/><path d="M5 0v9h9z"/>',
  ],
  ["points on a straight line are left out", '<path d="M0 0h4 5v9z"/>', '<path d="M0 0h9v9z"/>'],
  [
    "a stroke grows with its drawing",
    '<path fill="none" stroke="red" transform="scale(3)" d="M0 0h9"/>',
    '<path fill="none" stroke="red" stroke-width="3" d="M0 0h27"/>',
  ],
  ["what lies outside the flag is left out", '<path d="M700 0h9v9z"/>', ""],
])("flag drawings: %s", (_, source, drawing) => {
  expect(simplifiedDrawing(`<svg viewBox="0 0 640 480">${source}</svg>`)).toBe(drawing);
});
