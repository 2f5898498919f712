// What the window library can't do on Windows: windows that neither Alt+Tab nor a click brings to the front, and which lie over
// the game alone, and monitors by a name that they keep.

import { loadPackage } from "../optional-packages";
import type { Desktop, Layer } from "./layers";

export interface WindowsDesktop {
  /** For the operator a picture in the game, not a window. One that takes input must still get the keyboard. */
  putOverGame(handle: bigint, takesInput: boolean): void;
  /** The monitor's own path, from the number of the output that it is plugged into, such as "\\\\.\\DISPLAY1". */
  monitorPath(output: string): string | undefined;
  /** The simulator's window. */
  findGame(): { handle: bigint; isMinimised: boolean } | undefined;
  frontWindow(): bigint | undefined;
  /** Puts windows into a layer, the last one above the others. */
  layer(handles: readonly bigint[], layer: Layer, desktop: Desktop): void;
}

/** Either of them will do, should the other change one day. */
const GAME = Object.freeze({ className: "SimWinClass", title: "iRacing.com Simulator" });

const EXTENDED_STYLE = -20;
const APPLICATION_WINDOW = 0x40000n;
const TOOL_WINDOW = 0x80n;
const NEVER_ACTIVE = 0x8000000n;
/** Neither place nor size change, and nothing gets the keyboard. */
const ORDER_ALONE = 0x1 | 0x2 | 0x10;
/** The order neither, but the system has to read the styles anew. */
const STYLE_ALONE = ORDER_ALONE | 0x4 | 0x20;

const ABOVE_ALL = -1;
const ABOVE_ORDINARY = -2;
const WINDOW_ABOVE = 3;
const IS_ABOVE_ORDINARY = 8n;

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
  const findWindow = user32.func("intptr_t __stdcall FindWindowW(str16 className, str16 title)");
  const isMinimised = user32.func("bool __stdcall IsIconic(intptr_t window)");
  const foreground = user32.func("intptr_t __stdcall GetForegroundWindow()");
  const neighbour = user32.func("intptr_t __stdcall GetWindow(intptr_t window, uint32_t which)");
  const asHandle = (found: unknown) => BigInt(found as number | bigint) || undefined;

  /** The lowest one above the game that is not among these. */
  function lowestAbove(game: bigint, handles: readonly bigint[]): bigint | undefined {
    let above = asHandle(neighbour(game, WINDOW_ABOVE));
    while (above !== undefined && handles.includes(above)) above = asHandle(neighbour(above, WINDOW_ABOVE));
    return above;
  }

  return {
    findGame() {
      const handle = asHandle(findWindow(GAME.className, null)) ?? asHandle(findWindow(null, GAME.title));
      return handle === undefined ? undefined : { handle, isMinimised: Boolean(isMinimised(handle)) };
    },
    frontWindow: () => asHandle(foreground()),
    layer(handles, layer, { game, panel }) {
      const below = layer === "aboveGame" ? lowestAbove(game!, handles) : panel;
      for (const handle of handles) {
        place(handle, layer === "aboveAll" ? ABOVE_ALL : ABOVE_ORDINARY, 0, 0, 0, 0, ORDER_ALONE);
        if (layer === "aboveAll" || below === undefined) continue;
        // Below one that is above all ordinary windows, it would become such a one itself.
        const isOrdinary = !(BigInt(readStyle(below, EXTENDED_STYLE) as number | bigint) & IS_ABOVE_ORDINARY);
        if (isOrdinary) place(handle, below, 0, 0, 0, 0, ORDER_ALONE);
      }
    },
    putOverGame(handle, takesInput) {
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
