// Packages with a binary part, which does not exist for every system. Where it is missing npm leaves the whole package
// out, types included, so what the host uses of them is described here.

interface Packages {
  koffi: {
    default: { load(library: string): { func(definition: string): (...given: unknown[]) => unknown } };
  };
}

/** Throws where the package is not installed. */
export function loadPackage<Name extends keyof Packages>(name: Name): Promise<Packages[Name]> {
  return import(name);
}
