import { expect, test } from "vitest";
import { isPublicAddress, isPublicHost } from "./public-address";

test.each([
  ["8.8.8.8", true],
  ["172.32.0.1", true],
  ["2606:4700::1111", true],
  ["127.0.0.1", false],
  ["127.8.9.1", false],
  ["0.0.0.0", false],
  ["10.1.2.3", false],
  ["172.16.0.1", false],
  ["192.168.178.1", false],
  ["169.254.169.254", false],
  ["100.64.0.1", false],
  ["239.255.255.250", false],
  ["::", false],
  ["::1", false],
  ["::ffff:127.0.0.1", false],
  ["::ffff:7f00:1", false],
  ["64:ff9b::7f00:1", false],
  ["2002:7f00:1::", false],
  ["fe80::1", false],
  ["fd12::1", false],
  ["localhost", false],
])("%s is on the internet: %s", (address, isPublic) => {
  expect(isPublicAddress(address)).toBe(isPublic);
});

test("a name counts as what it leads to", async () => {
  expect(await isPublicHost("localhost")).toBe(false);
  expect(await isPublicHost("[::1]")).toBe(false);
});
