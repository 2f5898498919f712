import { readFileSync } from "node:fs";
import { type Mesh, Texture, Vector3 } from "three";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { expect, test } from "vitest";
import { writingHand } from "./hand-rig";

test("thumb and fingers hold the pen between them, and none goes through it", async () => {
  const { buffer } = new Uint8Array(readFileSync(`${import.meta.dirname}/assets/right-hand.glb`));
  const { hand } = writingHand(await new GLTFLoader().parseAsync(buffer, ""), new Texture());
  const barrel = {
    radius: 0.028,
    from: 0.045,
    to: 0.49,
    along: new Vector3(Math.sin(0.08), Math.cos(0.08), 0),
  };

  const gaps = { thumbSide: 1, fingerSide: 1 };
  const { position } = (hand as Mesh).geometry.attributes;
  for (let i = 0; i < position!.count; i++) {
    const place = new Vector3().fromBufferAttribute(position!, i).add(hand.position);
    const height = place.dot(barrel.along);
    if (height < barrel.from || height > barrel.to) continue;
    const side = place.z > 0 ? "thumbSide" : "fingerSide";
    gaps[side] = Math.min(gaps[side], place.addScaledVector(barrel.along, -height).length() - barrel.radius);
  }
  for (const gap of Object.values(gaps)) {
    expect(gap).toBeGreaterThan(-0.0005);
    expect(gap).toBeLessThan(0.001);
  }
});
