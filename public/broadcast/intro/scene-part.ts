// What each part of the film gives to the composition, which draws them one after the other.

import type { Scene, WebGLRenderer } from "three";
import type { Holding } from "../../js/scene/card-memory";

export interface IntroScenePart extends Holding {
  /** Shared by all parts, and freed by none of them. */
  renderer: WebGLRenderer;
  scene: Scene;
  /** Seconds of the part's own clock, in any order. */
  renderAt(localTime: number): void;
  /** The drawing surface has another size. */
  resize(): void;
  dispose(): void;
}
