// The simulator's memory and its commands through the functions of Windows.

import { loadPackage } from "../../optional-packages";
import type { SharedMemory } from "./memory";
import type { SimulatorLink } from "./real-simulator";

const MEMORY_NAME = "Local\\IRSDKMemMapFileName";
const COMMAND_NAME = "IRSDK_BROADCASTMSG";

const MAY_READ = 4;
const ALL_WINDOWS = 0xffffn;
/** What Windows tells about a piece of memory, and where in it the size stands. */
const MEMORY_INFORMATION = Object.freeze({ bytes: 48, sizeAt: 24 });

export async function createWindowsLink(): Promise<SimulatorLink> {
  const { default: koffi } = await loadPackage("koffi");
  const system = koffi.load("kernel32.dll");
  const openFileMapping = system.func(
    "void *__stdcall OpenFileMappingW(uint32_t access, bool inherit, const char16_t *name)",
  );
  const mapViewOfFile = system.func(
    "void *__stdcall MapViewOfFile(void *mapping, uint32_t access, uint32_t high, uint32_t low, size_t length)",
  );
  const unmapViewOfFile = system.func("bool __stdcall UnmapViewOfFile(void *address)");
  const closeHandle = system.func("bool __stdcall CloseHandle(void *handle)");
  const virtualQuery = system.func(
    "size_t __stdcall VirtualQuery(void *address, void *information, size_t length)",
  );
  const moveMemory = system.func("void __stdcall RtlMoveMemory(void *to, void *from, size_t length)");

  const windows = koffi.load("user32.dll");
  const sendNotifyMessage = windows.func(
    "bool __stdcall SendNotifyMessageW(uintptr_t window, uint32_t message, uintptr_t first, intptr_t second)",
  );
  const command = windows.func("uint32_t __stdcall RegisterWindowMessageW(const char16_t *name)")(
    COMMAND_NAME,
  );

  function view(address: bigint): SharedMemory {
    const information = Buffer.alloc(MEMORY_INFORMATION.bytes);
    virtualQuery(address, information, information.length);
    const size = Number(information.readBigUInt64LE(MEMORY_INFORMATION.sizeAt));
    return {
      copy(offset, length) {
        // Reading past the end would take the whole host down.
        const isInside = offset >= 0 && length >= 0 && offset <= size;
        const bytes = Buffer.alloc(isInside ? Math.min(length, size - offset) : 0);
        if (bytes.length > 0) moveMemory(bytes, address + BigInt(offset), bytes.length);
        return bytes;
      },
      close: () => void unmapViewOfFile(address),
    };
  }

  return {
    openMemory() {
      const mapping = openFileMapping(MAY_READ, false, MEMORY_NAME);
      if (!mapping) return undefined;
      const address = mapViewOfFile(mapping, MAY_READ, 0, 0, 0) as bigint | null;
      // The view keeps the memory by itself.
      closeHandle(mapping);
      return address ? view(address) : undefined;
    },
    post: ({ first, second }) => void sendNotifyMessage(ALL_WINDOWS, command, first, second),
  };
}
