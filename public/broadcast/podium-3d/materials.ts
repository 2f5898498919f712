// What every scene of the ceremony is built with. Whoever calls owns what is made, and frees it with the scene.

import {
  BoxGeometry,
  type BufferGeometry,
  type CanvasTexture,
  type ColorRepresentation,
  CylinderGeometry,
  HalfFloatType,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  PMREMGenerator,
  RepeatWrapping,
  type Texture,
  Vector3,
  WebGLCubeRenderTarget,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from "three";
import { rng } from "../../js/scene/numbers";
import { createCanvas, type Pen, textureOf } from "../../js/scene/paint";

export type Point = readonly [x: number, y: number, z: number];

type Line = { text: string; size?: number; font?: string; y?: number; color?: string };

const LABEL_FACE = "PodiumSemi, sans-serif";

/** Everything that is made up at random draws from here, so that each ceremony looks like the last one. */
export function seeded(seed = 6235): () => number {
  return rng(seed);
}

/** The canvas stays with the texture: paint it anew and set `needsUpdate`. */
export function canvasMap(
  width: number,
  height: number,
  draw: (pen: Pen, width: number, height: number) => void,
): CanvasTexture {
  const canvas = createCanvas(width, height);
  draw(canvas.getContext("2d")!, width, height);
  const texture = textureOf(canvas);
  texture.anisotropy = 4;
  return texture;
}

/** Lines of text, one below the other; what is too wide is condensed. */
export function labelMap(
  lines: readonly (string | Line)[],
  { width = 1024, height = 256, bg = "#15141b", color = "#d4d3d8" } = {},
): CanvasTexture {
  return canvasMap(width, height, (pen) => {
    pen.fillStyle = bg;
    pen.fillRect(0, 0, width, height);
    pen.textAlign = "center";
    pen.textBaseline = "middle";
    for (const [i, given] of lines.entries()) {
      const line: Line = typeof given === "string" ? { text: given } : given;
      pen.fillStyle = line.color ?? color;
      pen.font = `${line.size || 64}px ${line.font ?? LABEL_FACE}`;
      const y = line.y ?? (height * (i + 1)) / (lines.length + 1);
      pen.fillText(line.text, width / 2, y, 0.94 * width);
    }
  });
}

/** Grain that repeats. */
export function noiseMap(): CanvasTexture {
  const noise = canvasMap(256, 256, (pen, width, height) => {
    const draw = seeded(41);
    const pixels = pen.createImageData(width, height);
    for (let at = 0; at < pixels.data.length; at += 4) {
      const grey = Math.round(125 + 42 * draw());
      pixels.data.set([grey, grey, grey, 255], at);
    }
    pen.putImageData(pixels, 0, 0);
  });
  noise.wrapS = noise.wrapT = RepeatWrapping;
  return noise;
}

/** Threads that cross each other every `gap` pixels, lighter and darker in turn than the grey between them. */
export function weaveMap(size: number, gap: number, grey: number, repeat: number): CanvasTexture {
  const weave = canvasMap(size, size, (pen) => {
    const shade = (value: number) => `rgb(${value}, ${value}, ${value})`;
    pen.fillStyle = shade(grey);
    pen.fillRect(0, 0, size, size);
    pen.lineWidth = 0.8;
    for (let i = 0; i < size; i += gap) {
      pen.strokeStyle = shade(i % (2 * gap) === 0 ? grey + 22 : grey - 21);
      pen.beginPath();
      pen.moveTo(i, 0);
      pen.lineTo(i, size);
      pen.moveTo(0, i);
      pen.lineTo(size, i);
      pen.stroke();
    }
  });
  weave.wrapS = weave.wrapT = RepeatWrapping;
  weave.repeat.set(repeat, repeat);
  return weave;
}

/** Slanted lines across a square that cross each other, `gap` pixels apart along its edge. */
export function crossHatch(pen: Pen, size: number, gap: number): void {
  pen.beginPath();
  for (let x = -size; x < 2 * size; x += gap) {
    for (const end of [x + size, x - size]) {
      pen.moveTo(x, 0);
      pen.lineTo(end, size);
    }
  }
  pen.stroke();
}

/** For a country that comes without a drawing. */
export function flagMap(code: string): CanvasTexture {
  return canvasMap(256, 160, (pen, width, height) => {
    const fill = (color: string, x: number, y: number, w: number, h: number) => {
      pen.fillStyle = color;
      pen.fillRect(x, y, w, h);
    };
    if (code === "GB") {
      fill("#012169", 0, 0, width, height);
      pen.beginPath();
      pen.moveTo(0, 0);
      pen.lineTo(width, height);
      pen.moveTo(width, 0);
      pen.lineTo(0, height);
      for (const [color, thickness] of [
        ["#ffffff", 32],
        ["#c91f30", 12],
      ] as const) {
        pen.strokeStyle = color;
        pen.lineWidth = thickness;
        pen.stroke();
      }
      fill("#ffffff", 0, 59, width, 42);
      fill("#ffffff", 107, 0, 42, height);
      fill("#c91f30", 0, 67, width, 26);
      fill("#c91f30", 115, 0, 26, height);
    } else if (code === "IT") {
      for (const [i, color] of ["#009246", "#ffffff", "#ce2b37"].entries()) {
        fill(color, (i * width) / 3, 0, width / 3 + 1, height);
      }
    } else if (code === "NL") {
      for (const [i, color] of ["#bf263a", "#ffffff", "#21468b"].entries()) {
        fill(color, 0, (i * height) / 3, width, height / 3 + 1);
      }
    } else if (code === "JP") {
      fill("#ffffff", 0, 0, width, height);
    } else {
      fill("#171d25", 0, 0, width, height);
      pen.fillStyle = "#ffde32";
      pen.font = `bold 78px ${LABEL_FACE}`;
      pen.textAlign = "center";
      pen.fillText("TV", width / 2, 105);
    }
  });
}

export function smokeMap(): CanvasTexture {
  return canvasMap(128, 128, (pen, width, height) => {
    const draw = seeded(17);
    for (let i = 0; i < 90; i++) {
      const [x, y, radius] = [30 + 68 * draw(), 30 + 68 * draw(), 10 + 24 * draw()];
      const puff = pen.createRadialGradient(x, y, 0, x, y, radius);
      puff.addColorStop(0, "rgba(255, 250, 244, 0.05)");
      puff.addColorStop(1, "rgba(255, 250, 244, 0)");
      pen.fillStyle = puff;
      pen.fillRect(0, 0, width, height);
    }
  });
}

/** The crown of a tree. */
export function foliageMap(): CanvasTexture {
  return canvasMap(512, 512, (pen) => {
    const draw = seeded(583);
    for (let i = 0; i < 4200; i++) {
      const angle = 2 * Math.PI * draw();
      // Leaves lie evenly over the crown, not crowded in its middle.
      const away = Math.sqrt(draw());
      const x = 256 + Math.cos(angle) * away * (190 + 25 * Math.sin(7 * angle));
      const y = 256 + Math.sin(angle) * away * (205 + 20 * Math.cos(5 * angle));
      const lightness = 21 + 25 * draw();
      const hue = 85 + 34 * draw();
      const saturation = 21 + 24 * draw();
      pen.fillStyle = `hsl(${hue}, ${saturation}%, ${lightness}%)`;
      const [wide, high] = [3 + 6 * draw(), 2 + 4 * draw()];
      pen.beginPath();
      pen.ellipse(x, y, wide, high, Math.PI * draw(), 0, 2 * Math.PI);
      pen.fill();
    }
  });
}

/** Takes shadows; whether it throws any is for the caller to say. */
export function mesh<Shape extends BufferGeometry, Skin extends Material>(
  parent: Object3D,
  geometry: Shape,
  material: Skin,
  x = 0,
  y = 0,
  z = 0,
): Mesh<Shape, Skin> {
  const made = new Mesh(geometry, material);
  made.position.set(x, y, z);
  made.receiveShadow = true;
  parent.add(made);
  return made;
}

export function box<Skin extends Material>(
  parent: Object3D,
  width: number,
  height: number,
  depth: number,
  material: Skin,
  x = 0,
  y = 0,
  z = 0,
): Mesh<BoxGeometry, Skin> {
  return mesh(parent, new BoxGeometry(width, height, depth), material, x, y, z);
}

export function rod<Skin extends Material>(
  parent: Object3D,
  from: Point,
  to: Point,
  radius: number,
  material: Skin,
): Mesh<CylinderGeometry, Skin> {
  const [a, b] = [new Vector3(...from), new Vector3(...to)];
  const along = b.clone().sub(a);
  const length = along.length();
  const made = mesh(parent, new CylinderGeometry(radius, radius, length, 8), material);
  made.position.copy(a).add(b).multiplyScalar(0.5);
  made.quaternion.setFromUnitVectors(new Vector3(0, 1, 0), along.divideScalar(length));
  return made;
}

/** A picture that glows faintly by itself. It faces +z. */
export function panel(
  parent: Object3D,
  width: number,
  height: number,
  map: Texture,
  x = 0,
  y = 0,
  z = 0,
): Mesh<PlaneGeometry, MeshStandardMaterial> {
  const material = new MeshStandardMaterial({
    map,
    roughness: 0.54,
    emissive: "#ffffff",
    emissiveMap: map,
    emissiveIntensity: 0.18,
  });
  return mesh(parent, new PlaneGeometry(width, height), material, x, y, z);
}

export function matte(color: ColorRepresentation, roughness = 0.72): MeshStandardMaterial {
  return new MeshStandardMaterial({ color, roughness });
}

const skyLights = new WeakMap<Texture, WebGLRenderTarget>();

/** What lights every scene that stands under this sky. Dispose of it with the scenes. */
export function skyLight(renderer: WebGLRenderer, sky: Texture): WebGLRenderTarget {
  const known = skyLights.get(sky);
  if (known) return known;
  const generator = new PMREMGenerator(renderer);
  // From the sky as it is, it would be four times as large, and no sharper in anything that isn't a mirror.
  const around = new WebGLCubeRenderTarget(256, { type: HalfFloatType, depthBuffer: false });
  around.fromEquirectangularTexture(renderer, sky);
  const light = generator.fromCubemap(around.texture);
  around.dispose();
  generator.dispose();
  skyLights.set(sky, light);
  // Whoever built the next scenes with it would stand in the dark.
  light.addEventListener("dispose", () => skyLights.delete(sky));
  return light;
}
