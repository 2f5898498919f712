// Changes to the shaders that three.js writes for its own materials.
import { type IUniform, type Material, Texture } from "three";

export interface ShaderChanges {
  /** By the name of the chunk that each takes the place of. It may include that chunk again. */
  vertex?: Readonly<Record<string, string>>;
  fragment?: Readonly<Record<string, string>>;
  uniforms?: Record<string, IUniform>;
}

/** `key` names the change: materials with the same one share their programs. Textures among the uniforms go with the material. */
export function changeShader<Made extends Material>(
  material: Made,
  key: string,
  { vertex = {}, fragment = {}, uniforms = {} }: ShaderChanges,
): Made {
  material.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, uniforms);
    shader.vertexShader = withChunks(shader.vertexShader, vertex);
    shader.fragmentShader = withChunks(shader.fragmentShader, fragment);
  };
  material.customProgramCacheKey = () => key;
  material.addEventListener("dispose", () => {
    for (const { value } of Object.values(uniforms)) if (value instanceof Texture) value.dispose();
  });
  return material;
}

function withChunks(source: string, chunks: Readonly<Record<string, string>>): string {
  let text = source;
  for (const [name, code] of Object.entries(chunks)) text = text.replace(`#include <${name}>`, () => code);
  return text;
}
