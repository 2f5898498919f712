// Draws a part of the film before it is needed, so that none of its pictures waits for the graphics card.

import { Vector4, type WebGLRenderer } from "three";

const viewport = new Vector4();

/** One pixel is enough. Whole pictures would flash up when the session changes while its film is on air. */
export function warmUp(renderer: WebGLRenderer, draw: () => void): void {
  renderer.getViewport(viewport);
  renderer.setViewport(0, 0, 1, 1);
  try {
    draw();
  } finally {
    renderer.setViewport(viewport);
  }
}
