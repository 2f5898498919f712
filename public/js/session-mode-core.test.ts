import { expect, test } from "vitest";
import { resolveSessionMode } from "./session-mode-core";

test.each<[string, unknown[], string | null]>([
  ["the first text decides", ["Lone Qualify", "Race"], "QUALIFY"],
  ["empty texts are passed over", [null, "", "Heat 2"], "RACE"],
  ["unknown texts are passed over", ["Driver briefing", ["Warmup"]], "WARMUP"],
  ["practice before race", ["Practice Race"], "PRACTICE"],
  ["testing", ["Offline Testing"], "TESTING"],
  ["open practice", ["Open Practice"], "PRACTICE"],
  ["nothing said", [], null],
])("session mode: %s", (_, texts, mode) => {
  expect(resolveSessionMode(...texts)).toBe(mode);
});
