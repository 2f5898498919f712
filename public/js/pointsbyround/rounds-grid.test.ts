import { expect, test } from "vitest";
import { shortNames } from "./rounds-grid";

test("drivers who share a surname are told apart by their initials", () => {
  const names = ["Ilse Vorandt", "Aino Lehtovaara", "Tomas Vorandt", "Joost van der Meulen"];
  expect(shortNames(names.map((name) => ({ name })))).toEqual([
    ["I. VORANDT"],
    ["LEHTOVAARA"],
    ["T. VORANDT"],
    ["VAN DER MEULEN"],
  ]);
});
