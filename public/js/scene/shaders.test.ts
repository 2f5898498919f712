import {
  MeshBasicMaterial,
  ShaderLib,
  type WebGLProgramParametersWithUniforms,
  type WebGLRenderer,
} from "three";
import { expect, test } from "vitest";
import { changeShader } from "./shaders";

const compile = (material: MeshBasicMaterial) => {
  const shader = { ...ShaderLib.basic, uniforms: {} } as WebGLProgramParametersWithUniforms;
  material.onBeforeCompile(shader, {} as WebGLRenderer);
  return shader;
};

test("a second change to a shader keeps the first", () => {
  const material = new MeshBasicMaterial();
  const [plain, wet, rusty] = [
    material.customProgramCacheKey(),
    ...["wet", "rusty"].map((key) =>
      changeShader(material, key, {
        fragment: { map_fragment: `#include <map_fragment>\n// ${key}` },
        uniforms: { [key]: { value: 1 } },
      }).customProgramCacheKey(),
    ),
  ];
  expect(new Set([plain, wet, rusty]).size).toBe(3);
  const { fragmentShader, uniforms } = compile(material);
  expect(fragmentShader).toMatch(/#include <map_fragment>\n\/\/ rusty\n\/\/ wet/);
  expect(uniforms).toEqual({ wet: { value: 1 }, rusty: { value: 1 } });
});

test("a change that finds nothing to change says so", () => {
  const material = changeShader(new MeshBasicMaterial(), "shiny", {
    fragment: { roughnessmap_fragment: "" },
  });
  expect(() => compile(material)).toThrow("roughnessmap_fragment");
});
