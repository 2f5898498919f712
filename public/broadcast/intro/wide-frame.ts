// The film is composed in a frame of 16:9. A wider picture shows more on both sides of it, instead of dark bars: every program that
// places something in the frame makes room for the rest.

import { type IUniform, type Mesh, type Object3D, ShaderMaterial } from "three";
import { HEIGHT, WIDTH } from "./plane";

/** In widths of the frame. All parts share one canvas. */
const frameWidth: IUniform<number> = { value: 1 };

export function fitFrame(width: number, height: number): void {
  frameWidth.value = Math.max(1, (width / height) * (HEIGHT / WIDTH));
}

/** For programs that fill the picture, whose places run from 0 to 1 within the frame and go on beyond it. */
export const FILL_PICTURE = `
#ifndef FRAME_WIDTH
#define FRAME_WIDTH 1.0
#endif
vec2 beyondFrame(vec2 uv) {
  return vec2((uv.x - 0.5) * FRAME_WIDTH + 0.5, uv.y);
}
vec4 overPicture(vec3 position) {
  return vec4(position.x * FRAME_WIDTH, position.y, 0.0, 1.0);
}`;

/** Before its programs are built. */
export function widen(scene: Object3D): void {
  scene.traverse((object) => {
    const { material } = object as Partial<Mesh>;
    if (!(material instanceof ShaderMaterial) || material.userData["isWide"]) return;
    material.userData["isWide"] = true;
    material.uniforms["frameWidth"] = frameWidth;
    material.vertexShader = `
uniform float frameWidth;
#define FRAME_WIDTH frameWidth
${material.vertexShader.replace("void main()", "void placeInFrame()")}
void main() {
  placeInFrame();
  gl_Position.x /= frameWidth;
}`;
  });
}
