import { expect, test } from "vitest";
import { inHandwriting, namesOnCard, readDrivers, shortNames } from "./drivers";

test.each<[string, Parameters<typeof namesOnCard>, [string, string]]>([
  ["first name above surname", ["Jürgen", "van der Meulen", "7"], ["Jurgen", "VAN DER MEULEN"]],
  ["the letters of all languages", ["Nguyễn", "Đặng", "7"], ["Nguyễn", "ĐẶNG"]],
  ["one name for both", ["Aino", "Aino", "7"], ["", "AINO"]],
  ["a first name that reads like a particle", ["Al", "Al Vasquin", "7"], ["", "AL VASQUIN"]],
  ["nothing that the typefaces can write", ["Anna", "-", "07"], ["", "#07"]],
  ["and no number either", ["-", "-"], ["", "-"]],
])("a driver on a card: %s", (_, given, names) => {
  expect(namesOnCard(...given)).toEqual(names);
});

test("handwriting does without the letters that its typeface lacks", () => {
  expect(inHandwriting("Nguyễn")).toBe("Nguyen");
});

test("drivers who share a surname are told apart, wherever there is room for no more", () => {
  const names = [
    "Ilse Vorandt",
    "Aino Lehtovaara",
    "Tomas Vorandt",
    "Joost van der Meulen",
    "Jia Wu",
    "Jun Wu",
  ];
  const drivers = [...names.map((name) => ({ name })), { name: "王小明", carNumber: "07" }];
  expect(shortNames(drivers)).toEqual([
    "I. Vorandt",
    "Lehtovaara",
    "T. Vorandt",
    "van der Meulen",
    "Jia Wu",
    "Jun Wu",
    "#07",
  ]);
});

test.each([
  ["Anna Lind", "Anna Lind ANN LIN"],
  ["山田 太郎", "#07 #07 #07 #07"],
  ["12345", "#07 #07 #07 #07"],
  ["Иван Петров", "Иван Петров #07 #07"],
  ["Anna\u00A0Lind", "Anna Lind ANN LIN"],
  ["", "Bo Ek BOE BEK"],
])("what graphics call %s", (UserName, called) => {
  const entry = { CarIdx: 3, UserName, DriverName: "Bo Ek", CarNumber: "07" };
  const driver = readDrivers({ DriverInfo: { Drivers: [entry] } } as never).get(3)!;
  const { firstName, shortName, code3First, code3 } = driver;
  expect([firstName, shortName, code3First, code3].join(" ")).toBe(called);
});

test.each<[string, unknown, string]>([
  ["as the simulator writes it", "0xffda59", "#ffda59"],
  ["blue, without the zeros in front", "0xff", "#0000ff"],
  ["as a number", 255, "#0000ff"],
  ["with an opacity", "0xffffda59", "#ffda59"],
  ["none", "0x0", "#888888"],
  ["no colour at all", "red", "#888888"],
])("the colour of a class: %s", (_, CarClassColor, shown) => {
  const drivers = readDrivers({ DriverInfo: { Drivers: [{ CarIdx: 0, CarClassColor }] } } as never);
  expect(drivers.get(0)?.classColor).toBe(shown);
});
