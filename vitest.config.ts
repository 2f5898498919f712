// How the tests run: how many at once, how long each may take, and what becomes of one that fails.

import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["**/*.test.ts"],
    exclude: ["node_modules", "dist"],
    // Browser tests start a host and a Chromium each; on a small machine more at once only wait for each other.
    maxWorkers: 4,
    // A browser on a machine that others share now and then loses seconds. A real fault fails twice, and a test that
    // needed its second try is named in the report.
    retry: process.env.CI ? 1 : 0,
    testTimeout: 240_000,
    hookTimeout: 120_000,
    // A passing test does not wait for it; one second is too short where many tests share a machine.
    expect: { poll: { timeout: 60_000 } },
  },
});
