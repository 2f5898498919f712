// Counts what a page holds of a graphics card, since nothing tells.

declare global {
  /** Bytes of each texture and render buffer that there is. */
  var graphicsMemory: Map<object, number>;
}

/** Runs where the scenes are drawn, in a page or in its worker: adds up what it asks of WebGL for textures and render buffers. */
export function countGraphicsMemory(): void {
  const sizes = new Map<object, number>();
  Object.assign(globalThis, { graphicsMemory: sizes });
  const BYTES = new Map([
    [WebGL2RenderingContext.RGBA16F, 8],
    [WebGL2RenderingContext.RGBA32F, 16],
    [WebGL2RenderingContext.R8, 1],
    [WebGL2RenderingContext.RG8, 2],
    [WebGL2RenderingContext.DEPTH_COMPONENT16, 2],
  ]);
  const bytesOf = (format: number) => BYTES.get(format as never) ?? 4;
  const bound = new Map<string, object | null>();
  const calls = WebGL2RenderingContext.prototype as unknown as Record<string, (...given: never[]) => unknown>;
  const watch = (name: string, note: (...given: never[]) => void) => {
    const call = calls[name]!;
    calls[name] = function (this: unknown, ...given) {
      note(...given);
      return call.apply(this, given);
    };
  };
  const add = (target: unknown, bytes: number, isMore = false) => {
    const object = bound.get(String(target));
    if (object) sizes.set(object, bytes + (isMore ? (sizes.get(object) ?? 0) : 0));
  };
  const CUBE_SIDES = WebGL2RenderingContext.TEXTURE_CUBE_MAP_POSITIVE_X;
  for (const kind of ["Texture", "Renderbuffer"]) {
    watch(`bind${kind}`, (target: number, object: object | null) => bound.set(String(target), object));
    watch(`delete${kind}`, (object: object) => sizes.delete(object));
  }
  watch("texStorage2D", (target: number, levels: number, format: number, width: number, height: number) =>
    add(target, width * height * bytesOf(format) * (levels > 1 ? 4 / 3 : 1)),
  );
  watch(
    "texStorage3D",
    (target: number, levels: number, format: number, width: number, height: number, depth: number) =>
      add(target, width * height * depth * bytesOf(format) * (levels > 1 ? 4 / 3 : 1)),
  );
  watch("texImage2D", (target: number, _level: number, format: number, width: number, height: number) => {
    const isSide = target >= CUBE_SIDES && target < CUBE_SIDES + 6;
    if (typeof height !== "number" || typeof width !== "number") return;
    add(isSide ? WebGL2RenderingContext.TEXTURE_CUBE_MAP : target, width * height * bytesOf(format), isSide);
  });
  watch("renderbufferStorage", (target: number, format: number, width: number, height: number) =>
    add(target, width * height * bytesOf(format)),
  );
  watch(
    "renderbufferStorageMultisample",
    (target: number, samples: number, format: number, width: number, height: number) =>
      add(target, width * height * bytesOf(format) * Math.max(1, samples)),
  );
}

/** Runs where the scenes are drawn, in a page or in its worker: without a graphics card, drawing takes nearly all of a film's time. */
export function drawNothing(): void {
  const draws = ["drawArrays", "drawElements", "drawArraysInstanced", "drawElementsInstanced"] as const;
  const others = ["blitFramebuffer", "generateMipmap"] as const;
  for (const call of [...draws, ...others]) WebGL2RenderingContext.prototype[call] = () => {};
}

/** Likewise. */
export function megabytesHeld(): number {
  return [...graphicsMemory.values()].reduce((sum, bytes) => sum + bytes, 0) / 2 ** 20;
}
