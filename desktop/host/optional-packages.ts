// Packages with a binary part, which does not exist for every system. Where it is missing npm leaves the whole package
// out, types included, so what the host uses of them is described here.

interface Packages {
  koffi: {
    default: { load(library: string): { func(definition: string): (...given: unknown[]) => unknown } };
  };
  "uiohook-napi": {
    default: {
      UiohookKey: Record<string, number>;
      uIOhook: {
        on(event: "keydown" | "keyup", listener: (key: { keycode: number }) => void): void;
        start(): void;
      };
    };
  };
  "node-hid": {
    default: {
      devicesAsync(): Promise<HidDevice[]>;
      HIDAsync: { open(path: string): Promise<OpenedHidDevice> };
    };
  };
}

interface HidDevice {
  vendorId: number;
  productId: number;
  path?: string;
  product?: string;
  usagePage?: number;
  usage?: number;
}

interface OpenedHidDevice {
  on(event: "data", listener: (report: Uint8Array) => void): void;
  on(event: "error", listener: () => void): void;
  close(): Promise<void>;
}

/**
 * Their binary parts for Windows stand on a library of Microsoft's that not every PC has. Packages then advise to
 * install them anew, which changes nothing.
 */
export function missingRuntime(error: unknown, platform: string = process.platform): string | undefined {
  if (platform !== "win32") return undefined;
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const isLoading = (cause as NodeJS.ErrnoException).code === "ERR_DLOPEN_FAILED";
    if (isLoading || /specified module could not be found/i.test(cause.message)) {
      return "Microsoft's Visual C++ runtime is missing. Install it from https://aka.ms/vs/17/release/vc_redist.x64.exe and start Tarvel again";
    }
  }
  return undefined;
}

/** Throws where the package is not installed. */
export function loadPackage<Name extends keyof Packages>(name: Name): Promise<Packages[Name]> {
  return import(name);
}
