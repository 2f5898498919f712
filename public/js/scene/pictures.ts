// Loads pictures wherever scenes are built, on a page or in a worker, which has no image elements.

import { SRGBColorSpace, Texture } from "three";

export async function loadPicture(address: string, options?: ImageBitmapOptions): Promise<ImageBitmap> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address} could not be loaded (${response.status}).`);
  return createImageBitmap(await response.blob(), options);
}

/** For surfaces whose texture coordinates count from below, as the library's own do. */
export async function loadTexture(address: string): Promise<Texture> {
  const picture = await loadPicture(address, {
    imageOrientation: "flipY",
    // Where hair is transparent its colour still counts: it is what the edges of strands fade to.
    premultiplyAlpha: "none",
    colorSpaceConversion: "none",
  });
  const texture = new Texture(picture);
  // The graphics card takes such a picture as it lies.
  texture.flipY = false;
  texture.needsUpdate = true;
  return texture;
}

export async function loadColours(address: string): Promise<Texture> {
  const texture = await loadTexture(address);
  texture.colorSpace = SRGBColorSpace;
  texture.anisotropy = 4;
  return texture;
}
