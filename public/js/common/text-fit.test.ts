import { expect, test } from "vitest";
import { teamName } from "../driver-format-core";
import { type Forms, fitTexts, nameForms, surnameForms } from "./text-fit";

test.each<[string, string, string[]]>([
  ["first name, surname", "Hannah Eichenlaub", ["Hannah Eichenlaub", "H. Eichenlaub"]],
  ["double surname", "Mateo Quiroga-Ibáñez", ["Mateo Quiroga-Ibáñez", "M. Quiroga-Ibáñez", "M. Quiroga"]],
  ["particles", "Joost van der Meulen", ["Joost van der Meulen", "J. van der Meulen"]],
  ["a first part that is a letter", "Ana D-Souza", ["Ana D-Souza", "A. D-Souza"]],
  ["one name alone", "Ronaldinho", ["Ronaldinho"]],
  ["a team", teamName("Apex Racing Team 24"), ["Apex Racing Team 24", "Apex Racing 24", "Apex 24"]],
  ["a team's second car", teamName("Atelier Mistral Red"), ["Atelier Mistral Red", "Atelier Red"]],
  ["a team of which the first word says nothing", teamName("Team Redline"), ["Team Redline", "Redline"]],
  ["a team with digits", teamName("R8G Esports"), ["R8G Esports", "R8G"]],
  ["a team of one word", teamName("R8G"), ["R8G"]],
  ["an accent that is a sign of its own", "E\u0301lodie Roux", ["Élodie Roux", "É. Roux"]],
])("shorter forms of a name: %s", (_, name, forms) => {
  expect(nameForms(name).map((form) => form.replaceAll("\u00A0", " "))).toEqual(forms);
});

test.each<[string, Forms[], number, string[], number]>([
  ["has room", ["Eichenlaub"], 10, ["Eichenlaub"], 1],
  ["the fullest form that has room", [nameForms("Mateo Quiroga-Soto")], 15, ["M. Quiroga-Soto"], 1],
  ["a shorter form before a smaller size", [surnameForms("Quiroga-Ibanez")], 7, ["Quiroga"], 1],
  ["smaller, before anything is cut", ["Eichenlaub"], 8, ["Eichenlaub"], 0.8],
  ["cut at the smallest size", ["Papadimitropoulos"], 9, ["Papadimitro…"], 0.75],
  ["never after a hyphen", ["Ab-Cdefghijklmnop"], 3, ["Ab…"], 0.75],
  ["all texts of a row in one size", ["Wu", "Lehtovaara"], 8, ["Wu", "Lehtovaara"], 0.8],
  [
    "never one name for two drivers",
    [surnameForms("Silva-Santos"), surnameForms("Silva-Moreno"), surnameForms("Prado-Costa")],
    9.6,
    ["Silva-Santos", "Silva-Moreno", "Prado-Costa"],
    0.8,
  ],
  ["a whole team, though small", [surnameForms(teamName("Apex Racing"))], 9, ["Apex\u00A0Racing"], 9 / 11],
  [
    "a team by words where letters would be too small",
    [surnameForms(teamName("Apex Racing"))],
    6,
    ["Apex"],
    1,
  ],
  ["no text", [""], 5, [""], 1],
])("fitted texts: %s", (_, texts, room, shown, scale) => {
  const fitted = fitTexts(texts, room, (text) => text.length);
  expect(fitted.texts).toEqual(shown);
  expect(fitted.scale).toBeCloseTo(scale);
});
