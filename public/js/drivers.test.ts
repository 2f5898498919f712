import { expect, test } from "vitest";
import { namesOnCard } from "./drivers";

test.each<[string, Parameters<typeof namesOnCard>, [string, string]]>([
  ["first name above surname", ["Jürgen", "van der Meulen", "7"], ["Jurgen", "VAN DER MEULEN"]],
  ["a letter that the handwriting lacks", ["Nguyễn", "Đặng", "7"], ["Nguyen", "ĐẶNG"]],
  ["one name for both", ["Aino", "Aino", "7"], ["", "AINO"]],
  ["nothing that the typefaces can write", ["Anna", "-", "07"], ["", "#07"]],
  ["and no number either", ["-", "-"], ["", "-"]],
])("a driver on a card: %s", (_, given, names) => {
  expect(namesOnCard(...given)).toEqual(names);
});
