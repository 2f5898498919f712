// Changes to the shaders that three.js writes for its own materials.
import { type IUniform, type Material, Texture } from "three";

interface ShaderChanges {
  /** By the name of the chunk that each takes the place of. It may include that chunk again. */
  vertex?: Readonly<Record<string, string>>;
  fragment?: Readonly<Record<string, string>>;
  uniforms?: Record<string, IUniform>;
}

/**
 * `key` names the change: materials with the same changes share their programs. Earlier ones stay. Textures among the uniforms go with
 * the material.
 */
export function changeShader<Made extends Material>(
  material: Made,
  key: string,
  { vertex = {}, fragment = {}, uniforms = {} }: ShaderChanges,
): Made {
  const { onBeforeCompile } = material;
  const before = material.customProgramCacheKey();
  material.onBeforeCompile = (shader, renderer) => {
    onBeforeCompile.call(material, shader, renderer);
    Object.assign(shader.uniforms, uniforms);
    shader.vertexShader = withChunks(shader.vertexShader, vertex);
    shader.fragmentShader = withChunks(shader.fragmentShader, fragment);
  };
  material.userData["uniforms"] = { ...material.userData["uniforms"], ...uniforms };
  material.customProgramCacheKey = () => `${before}, ${key}`;
  material.addEventListener("dispose", () => {
    for (const { value } of Object.values(uniforms)) if (value instanceof Texture) value.dispose();
  });
  return material;
}

function withChunks(source: string, chunks: Readonly<Record<string, string>>): string {
  let text = source;
  for (const [name, code] of Object.entries(chunks)) {
    const chunk = `#include <${name}>`;
    // Nobody would miss it in the picture at once.
    if (!text.includes(chunk)) throw new Error(`The shader has no chunk ${name} that could be changed.`);
    text = text.replace(chunk, () => code);
  }
  return text;
}
