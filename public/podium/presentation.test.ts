import { expect, test } from "vitest";
import { signatureDate, trackSignature, uppercase, writtenFirstName } from "./presentation";

test.each([
  [uppercase, "São Paulo", "SAO PAULO"],
  [uppercase, "Søren", "SØREN"],
  [uppercase, null, ""],
  [trackSignature, "SPA-FRANCORCHAMPS", "Spa-Francorchamps"],
  [trackSignature, "autódromo do vale 2", "Autodromo Do Vale 2"],
  [signatureDate, "2024-07-21T14:00:00Z", "21-07-2024"],
  [signatureDate, "2024-07-21 09:00", "21-07-2024"],
  [signatureDate, "2024-07-21x", ""],
  [signatureDate, "2024-7-21", ""],
])("%o writes %j as %j", (write, value, written) => {
  expect(write(value)).toBe(written);
});

test.each([
  ["JEAN-ERIC", "Jean-Eric"],
  ["AJ", "AJ"],
  ["TJ", "TJ"],
  ["BO", "Bo"],
])("%s stands on the cards as %s", (name, signed) => {
  expect(writtenFirstName(name)).toBe(signed);
});
