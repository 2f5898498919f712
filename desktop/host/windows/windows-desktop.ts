// What the window library can't do on Windows: windows that neither Alt+Tab nor a click brings to the front, and monitors by a
// name that they keep.

import { loadPackage } from "../optional-packages";

export interface WindowsDesktop {
  /** For the operator a picture in the game, not a window. One that takes input must still get the keyboard. */
  makeOverlay(handle: bigint, takesInput: boolean): void;
  /** The monitor's own path, from the number of the output that it is plugged into, such as "\\\\.\\DISPLAY1". */
  monitorPath(output: string): string | undefined;
}

const EXTENDED_STYLE = -20;
const APPLICATION_WINDOW = 0x40000n;
const TOOL_WINDOW = 0x80n;
const NEVER_ACTIVE = 0x8000000n;
/** Neither place, size nor order change, and nothing gets the keyboard. */
const STYLE_ALONE = 0x1 | 0x2 | 0x4 | 0x10 | 0x20;

/** The system's record of a display: its own size, 32 and 128 characters, flags, then the path. */
const RECORD_BYTES = 840;
const PATH_AT = 328;
const PATH_BYTES = 256;
const AS_PATH = 1;

export async function openWindowsDesktop(): Promise<WindowsDesktop> {
  const { default: koffi } = await loadPackage("koffi");
  const user32 = koffi.load("user32.dll");
  const readStyle = user32.func("int64_t __stdcall GetWindowLongPtrW(intptr_t window, int index)");
  const writeStyle = user32.func(
    "int64_t __stdcall SetWindowLongPtrW(intptr_t window, int index, int64_t value)",
  );
  const place = user32.func(
    "bool __stdcall SetWindowPos(intptr_t window, intptr_t after, int x, int y, int width, int height, uint32_t how)",
  );
  const listDisplay = user32.func(
    "bool __stdcall EnumDisplayDevicesW(str16 output, uint32_t index, void *record, uint32_t how)",
  );
  return {
    makeOverlay(handle, takesInput) {
      const kept = BigInt(readStyle(handle, EXTENDED_STYLE) as number | bigint);
      const style = (kept & ~APPLICATION_WINDOW & ~NEVER_ACTIVE) | TOOL_WINDOW;
      writeStyle(handle, EXTENDED_STYLE, takesInput ? style : style | NEVER_ACTIVE);
      place(handle, 0, 0, 0, 0, 0, STYLE_ALONE);
    },
    monitorPath(output) {
      const record = Buffer.alloc(RECORD_BYTES);
      record.writeUInt32LE(RECORD_BYTES);
      if (!listDisplay(output, 0, record, AS_PATH)) return undefined;
      const path = record.toString("utf16le", PATH_AT, PATH_AT + PATH_BYTES).split("\0")[0];
      return path || undefined;
    },
  };
}
