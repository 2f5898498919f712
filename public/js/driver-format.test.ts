import { describe, expect, test } from "vitest";
import {
  buildTyreMap,
  code3FirstOf,
  code3Of,
  contrastRatio,
  driverAccentColor,
  firstNameOf,
  marqueFontText,
  normalizeASCII,
  parseDriverColors,
  readableDriverColor,
  repairUtf8Mojibake,
  resolveTyreLetter,
  safeDriverName,
  splitDriverName,
  surnameOf,
  tyreColorFromLetter,
  tyreLetterFromType,
  tyreNameFromLetter,
} from "./driver-format";
import { letterColorOn } from "./driver-format-core";

describe("names", () => {
  test.each<[string, string, string]>([
    ["read again", "Teodor VasquÃ©z", "Teodor Vasquéz"],
    ["left alone beside a character that Latin-1 lacks", "VasquÃ©z €", "VasquÃ©z €"],
    ["left alone when it is no UTF-8 after all", "Ã©\u00FF", "Ã©\u00FF"],
  ])("mis-decoded text is %s", (_, text, repaired) => {
    expect(repairUtf8Mojibake(text)).toBe(repaired);
  });

  test.each<[string, string]>([
    ["Teodor V. Vasquin2 PRO", "Teodor Vasquin"],
    ["Teodor Vasquin Am", "Teodor Vasquin"],
    ["PRO", "PRO"],
    ["Al B", "Al"],
    ["山田 太郎", "- -"],
    ["J. 42", ""],
  ])("%s is drawn as %s", (name, drawn) => {
    expect(safeDriverName(name)).toBe(drawn);
  });

  test("accents stay on screen and vanish from plain text", () => {
    expect(marqueFontText("Vasqüin Vasquéz")).toBe("Vasquin Vasquéz");
    expect(normalizeASCII("  Vasquéz \t Núñez ")).toBe("Vasquez Nunez");
  });

  test.each<[string, string, string]>([
    ["Teodor van der Vasquin", "van der Vasquin", "Vasquin"],
    ["Teodor van de Vasquin", "van de Vasquin", "Vasquin"],
    ["Teodor Vasquin Jr.", "Vasquin Jr.", "Vasquin"],
    ["Teodor de la Vasquéz III", "de la Vasquéz III", "Vasquez"],
    ["De Vasquin", "De Vasquin", "Vasquin"],
    ["Teodor", "Teodor", "Teodor"],
    ["Jr.", "Jr.", "Jr."],
    ["", "DRV", "DRV"],
  ])("the surname of %s", (name, full, compact) => {
    expect([surnameOf(name), surnameOf(name, "compact")]).toEqual([full, compact]);
  });

  test.each<[string, string, string]>([
    ["Teodor Vasquin", "VAS", "TEO"],
    ["Teodor Li", "TLI", "TEO"],
    ["Al Vasquin", "VAS", "ALV"],
    ["Al B", "AAL", "ALA"],
    ["Ørsk", "RSK", "RSK"],
    ["山田", "---", "---"],
    ["", "DRV", "DRV"],
  ])("three letters for %s", (name, bySurname, byFirstName) => {
    expect([code3Of(name), code3FirstOf(name)]).toEqual([bySurname, byFirstName]);
  });

  test("no name at all gives the stand-in, never an error", () => {
    expect([firstNameOf(null), splitDriverName(undefined)]).toEqual(["", { first: "", last: "DRV" }]);
  });
});

describe("colours", () => {
  test.each<[string, string, (string | null)[]]>([
    ["all three", "0,ff0000,00FF00,#0000ff", ["#FF0000", "#00FF00", "#0000FF"]],
    ["two", "12; ff0000 ;00ff00", ["#FF0000", "#00FF00", null]],
    ["two in the last place", "16,fc0706,ffffff,000000.ed2129", ["#FC0706", "#FFFFFF", "#000000"]],
    ["the pattern's number is no colour", "ff0000", [null, null, null]],
    ["unreadable", "1;abc;zzzzzz", [null, null, null]],
  ])("car design text: %s", (_, design, colors) => {
    expect(Object.values(parseDriverColors(design))).toEqual(colors);
  });

  test("contrast runs from 1 to 21 in either order", () => {
    expect(contrastRatio("#FFFFFF", "#000000")).toBeCloseTo(21);
    expect(contrastRatio("#000000", "#FFFFFF")).toBeCloseTo(21);
    expect(contrastRatio("?", null)).toBe(1);
  });

  test("a dark car is named in its second colour, never in its third", () => {
    expect(readableDriverColor({ primary: "#101010", secondary: "ffee00" })).toBe("#FFEE00");
    const dark = { primary: "#101010", secondary: "#200000", tertiary: "#FFFFFF" };
    expect(readableDriverColor(dark, "#000000", "abcdef")).toBe("#ABCDEF");
    expect(readableDriverColor(null, "#000000", "grey")).toBe("#D4D3D8");
  });

  test("letters can be read on every colour that a car can have", () => {
    const shades = ["00", "33", "66", "99", "CC", "FF"];
    const colors = shades.flatMap((r) => shades.flatMap((g) => shades.map((b) => `#${r}${g}${b}`)));
    const hardest = Math.min(...colors.map((color) => contrastRatio(letterColorOn(color), color)));
    expect(hardest).toBeGreaterThan(4.4);
  });

  test("an accent takes the first colour there is", () => {
    expect(driverAccentColor({ tertiary: "abcdef" })).toBe("#ABCDEF");
    expect(driverAccentColor({ primary: "#101010", secondary: "#FFFFFF" })).toBe("#101010");
    expect(driverAccentColor({})).toBe("#D4D3D8");
  });
});

describe("tyres", () => {
  test.each<[unknown, string]>([
    ["Hard", "H"],
    [" wet ", "W"],
    ["Intermediate", "I"],
    ["Medium", "M"],
    ["s", "S"],
    ["x", "H"],
    [0, "H"],
    ["", ""],
    [null, ""],
  ])("compound %s is %s", (type, letter) => {
    expect(tyreLetterFromType(type)).toBe(letter);
  });

  test("a session's tyre list, with rows that say nothing", () => {
    const rows = [
      { TireIndex: 0, TireCompoundType: "Hard" },
      { TireIndex: 1, TireCompoundType: "Wet" },
      { TireIndex: 2, TireCompoundType: " " },
      { TireCompoundType: "Soft" },
      null,
    ];
    expect(buildTyreMap(rows)).toEqual({ 0: "H", 1: "W" });
    expect(buildTyreMap("none")).toEqual({});
  });

  test.each<[string, unknown, string]>([
    ["by index", 1, "W"],
    ["by index as text", "1", "W"],
    ["an unlisted index is not guessed", 2, "?"],
    ["nor is one as text", "3", "?"],
    ["by its words", "Soft compound", "S"],
    ["unknown words", "abc", "H"],
    ["missing", null, "?"],
  ])("a car's tyre %s", (_, value, letter) => {
    expect(resolveTyreLetter(value, { 1: "W" }, "?")).toBe(letter);
  });

  test("letters have names and colours; unknown ones keep what was passed", () => {
    expect([tyreNameFromLetter("i"), tyreColorFromLetter("s")]).toEqual(["INTER", "#FF4D4D"]);
    expect(tyreColorFromLetter("X", "#abc")).toBe("#abc");
  });
});
