import { Box3, Group, MeshBasicMaterial } from "three";
import { expect, test } from "vitest";
import { crowdFlagCountries } from "./event-data";
import { rod, seeded } from "./materials";

test("what is made up looks the same in every ceremony", () => {
  const draws = (draw: () => number) => [draw(), draw(), draw()].map((value) => value.toFixed(6));
  expect(draws(seeded(0))).toEqual(["0.236068", "0.278567", "0.819534"]);
  expect(draws(seeded())).toEqual(["0.652457", "0.816543", "0.975612"]);
});

test("a rod reaches from one point to the other", () => {
  const { min, max } = new Box3().setFromObject(
    rod(new Group(), [0, 0, 0], [0, 0, 2], 0.1, new MeshBasicMaterial()),
  );
  expect([min.z, max.z, max.y].map((value) => value.toFixed(6))).toEqual([
    "0.000000",
    "2.000000",
    "0.100000",
  ]);
});

test("the winner's country has most flags in the crowd", () => {
  const countries = crowdFlagCountries(undefined, [{ rank: 4, name: "", country: "BR" }]);
  expect(countries.join(" ")).toBe("GB GB GB GB GB IT IT IT IT IT IT IT IT IT NL NL BR");
});
