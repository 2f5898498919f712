// Stands in for the simulator on Windows: lays the simulated weekend open in shared memory and obeys the messages to
// all windows. It runs until the file named by its second argument disappears.

import { existsSync } from "node:fs";
import { readSessionText } from "../../desktop/host/simulator/session-text";
import { createSimulatedWeekend, weekendMoment } from "../../desktop/host/simulator/simulated-weekend";
import type { SimulatorCommand } from "../../desktop/host/simulator/simulator";
import { createSimulatorMemory, MEMORY_BYTES } from "./simulator-memory";

const MAY_READ_AND_WRITE = 4;
const ALL_ACCESS = 0xf001f;
const WINDOW_PROCEDURE = -4;
const REMOVE = 1;

const [at, runsWhile] = process.argv.slice(2) as [string, string];

const { default: koffi } = await import("koffi" as string);
const system = koffi.load("kernel32.dll");
const windows = koffi.load("user32.dll");
const mapping = system.func(
  "void *__stdcall CreateFileMappingW(intptr_t file, void *security, uint32_t access, uint32_t high, uint32_t low, const char16_t *name)",
)(-1, null, MAY_READ_AND_WRITE, 0, MEMORY_BYTES, "Local\\IRSDKMemMapFileName");
const address = system.func(
  "void *__stdcall MapViewOfFile(void *mapping, uint32_t access, uint32_t high, uint32_t low, size_t length)",
)(mapping, ALL_ACCESS, 0, 0, MEMORY_BYTES);
const memory = createSimulatorMemory(Buffer.from(koffi.view(address, MEMORY_BYTES)));
const weekend = createSimulatedWeekend({ at });
const drivers = readSessionText(weekendMoment(0, 0).sessionText)?.DriverInfo?.Drivers ?? [];

const commandMessage = windows.func("uint32_t __stdcall RegisterWindowMessageW(const char16_t *name)")(
  "IRSDK_BROADCASTMSG",
);
const answerByDefault = windows.func(
  "intptr_t __stdcall DefWindowProcW(void *window, uint32_t message, uintptr_t first, intptr_t second)",
);
const takeMessage = windows.func(
  "bool __stdcall PeekMessageW(_Out_ uint8_t *message, void *window, uint32_t from, uint32_t to, uint32_t remove)",
);
const procedure = koffi.proto(
  "intptr_t __stdcall WindowProcedure(void *window, uint32_t message, uintptr_t first, intptr_t second)",
);
const hear = koffi.register((window: bigint, message: number, first: number, second: number) => {
  if (message !== commandMessage) return answerByDefault(window, message, first, second);
  const command = readCommand(Number(first), Number(second));
  if (command) weekend.send(command);
  return 0;
}, koffi.pointer(procedure));
const window = windows.func(
  "void *__stdcall CreateWindowExW(uint32_t look, const char16_t *kind, const char16_t *title, uint32_t style, int x, int y, int width, int height, void *parent, void *menu, void *program, void *value)",
)(0, "STATIC", "Simulator", 0, 0, 0, 0, 0, null, null, null, null);
windows.func("intptr_t __stdcall SetWindowLongPtrW(void *window, int index, void *value)")(
  window,
  WINDOW_PROCEDURE,
  hear,
);

weekend.start({ onFrame: memory.write, onConnection() {} });
setInterval(() => {
  while (takeMessage(Buffer.alloc(64), null, 0, 0, REMOVE));
  if (existsSync(runsWhile)) return;
  weekend.stop();
  memory.end();
  process.exit(0);
}, 10);

function readCommand(first: number, second: number): SimulatorCommand | undefined {
  const [kind, value] = [first & 0xffff, (first << 0) >> 16];
  const low = second & 0xffff;
  if (kind === 0) return { kind: "camera", carNumber: "leader", group: low };
  if (kind === 1) {
    const car = drivers.find(({ CarNumberRaw }) => CarNumberRaw === value);
    return car && { kind: "camera", carNumber: car.CarNumber!, group: low };
  }
  if (kind === 3) return { kind: "replaySpeed", speed: value, slowMotion: low !== 0 };
  if (kind === 4) return { kind: "replayToFrame", frameNum: second };
  if (kind === 5 && value === 1) return { kind: "replayToEnd" };
  if (kind === 12) return { kind: "replayToSessionTime", sessionNum: value, sessionTimeMs: second };
  return undefined;
}
