import { expect, test } from "vitest";
import { fitText, surnameForms } from "./text-fit";

test.each<[string, string | string[], number, string, number]>([
  ["has room", "Eichenlaub", 10, "Eichenlaub", 1],
  ["a double surname with room", surnameForms("Quiroga-Ibáñez"), 14, "Quiroga-Ibáñez", 1],
  ["a shorter form before a smaller size", surnameForms("Quiroga-Ibáñez"), 7, "Quiroga", 1],
  ["a first part that is a letter", surnameForms("D-Souza"), 6, "D-Souza", 6 / 7],
  ["smaller, before anything is cut", surnameForms("van der Meulen"), 12, "van der Meulen", 12 / 14],
  ["cut at the smallest size", "Papadimitropoulos", 9, "Papadimitro…", 0.75],
  ["never after a hyphen", "Ab-Cdefghijklmnop", 3, "Ab…", 0.75],
  ["no text", "", 5, "", 1],
])("fitted texts: %s", (_, text, room, shown, scale) => {
  const fitted = fitText(text, room, (form) => form.length);
  expect(fitted.text).toBe(shown);
  expect(fitted.scale).toBeCloseTo(scale);
});
