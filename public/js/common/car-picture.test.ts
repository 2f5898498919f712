import { expect, test } from "vitest";
import { carImageUrl, carKindOf, readCarAddress } from "./car-picture";

test.each<[string, string]>([
  ["Super Formula Lights", "single-seater"],
  ["Indycar Series Oval", "single-seater"],
  ["Kestrel P2 Evo", "prototype"],
  ["GTP", "prototype"],
  ["stockcars_sable", "stock-car"],
  ["Cup Series Next Gen", "stock-car"],
  ["Morven GT Clubsport", "gt"],
  ["GT4", "gt"],
  ["Touring Cars", "gt"],
  ["", "gt"],
])("%s is driven as %s", (name, kind) => {
  expect(carKindOf(undefined, name)).toBe(kind);
});

test.each<[string, Record<string, string>, string]>([
  [
    "all three colours",
    { CarDesignStr: "7,0a6cff,f4f6fb,0b1440", CarNumber: "07" },
    "0A6CFF_F4F6FB_0B1440_07",
  ],
  [
    "a broken third colour is the driver's first",
    { CarDesignStr: "7,0a6cff,f4f6fb,zz", CarNumber: "7" },
    "0A6CFF_F4F6FB_0A6CFF_7",
  ],
  ["no design at all, and no number", { CarDesignStr: "null" }, "D4D3D8_D4D3D8_D4D3D8_"],
])("address: %s", (_, driver, ending) => {
  const address = carImageUrl(driver);
  expect(address).toBe(`/cars/front/gt_${ending}.png`);
  const [first, second, third, number] = ending.split("_");
  expect(readCarAddress(address)).toEqual({
    view: "front",
    design: { kind: "gt", colors: [first, second, third], number },
  });
});
