import { expect, test } from "vitest";
import { whyNoWindows } from "./optional-packages";

const fault = (code: string, message = "It says to delete things") =>
  Object.assign(new Error(message), { code });
const onWindows = { platform: "win32", version: "v24.1.0" } as const;
const nowhere = () => false;
const everywhere = () => true;

test.each<[string, Error, Parameters<typeof whyNoWindows>[1], (file: string) => boolean, unknown]>([
  [
    "that an older Node.js left the library out",
    fault("ERR_MODULE_NOT_FOUND"),
    { platform: "linux", version: "v20.1.0" },
    nowhere,
    { code: "windows.needsNode", params: { version: "v20.1.0" } },
  ],
  [
    "that a part was taken away",
    fault("ERR_MODULE_NOT_FOUND"),
    onWindows,
    everywhere,
    { code: "incomplete" },
  ],
  [
    "that a part is damaged",
    new Error("Remove node_modules", { cause: fault("ERR_DLOPEN_FAILED") }),
    onWindows,
    everywhere,
    { code: "incomplete" },
  ],
  [
    "that Windows lacks the runtime",
    fault("ERR_DLOPEN_FAILED"),
    onWindows,
    nowhere,
    { code: "windows.needsRuntime" },
  ],
  ["any other reason in its own words", new Error("No display\nat run"), onWindows, everywhere, "No display"],
])("whoever gets no windows over the game is told %s", (_, error, system, isOnSystem, told) => {
  expect(whyNoWindows(error, system, isOnSystem)).toEqual(told);
});
