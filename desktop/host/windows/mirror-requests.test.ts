/*
 * Checks which scheme webPageAddress puts before an address typed without one, and that a typed
 * scheme stays.
 */
import { expect, test } from "vitest";
import { webPageAddress } from "./mirror-requests";

test.each([
  ["example.com", "https://example.com/"],
  ["example.com:8080/a", "https://example.com:8080/a"],
  ["localhost:3000", "http://localhost:3000/"],
  ["127.0.0.1:3000/dash", "http://127.0.0.1:3000/dash"],
  ["192.168.1.20", "http://192.168.1.20/"],
  ["[::1]:3000", "http://[::1]:3000/"],
  ["simrig:8080", "http://simrig:8080/"],
  ["simrig.local", "http://simrig.local/"],
  ["8.8.8.8", "https://8.8.8.8/"],
  ["https://localhost:3000", "https://localhost:3000/"],
])("%s opens as %s", (typed, url) => {
  expect(webPageAddress(typed)).toEqual({ ok: true, url });
});
