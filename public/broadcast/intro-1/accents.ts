// Lines of red light on the wall. They stop for the sign, as if it had been pushed in between. In the dive the lower ones become rails
// that lead up to it, and what the upper ones were falls from the sky.

import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  DynamicDrawUsage,
  ExtrudeGeometry,
  Group,
  type Matrix4,
  Mesh,
  OrthographicCamera,
  ShaderMaterial,
  type Shape,
  Vector4,
} from "three";
import { type StrokeStyle, SVGLoader } from "three/addons/loaders/SVGLoader.js";
import { PALETTE } from "../intro/palette";
import { HEIGHT, mix, RIBBONS, smooth, TUBES, WIDTH } from "./timeline";

export interface Accents {
  group: Group;
  ribbons: Mesh;
  ribbonCamera: OrthographicCamera;
  update(t: number, projection: Matrix4): void;
}

const DEPTH = 4;
/** Behind the letters. */
const PLACE = 24;
/** Between two shapes of a drawing. */
const LAYER = 0.35;

/** Tubes of light: the middle of each. Their ends are cut along y = x + end. */
const UPPER = { tubes: [780, 821], end: -688, way: -1 } as const;
const LOWER = { tubes: [783, 824], end: -20, way: 1 } as const;
/** Far beyond the frame, also in the dive. */
const LENGTH = 2400;
/** The casing and the light in it, by their widths. The hottest part of the light is a line. */
const LAYERS = [
  { width: 15, colour: PALETTE.tube.casing },
  { width: 11, colour: PALETTE.accent },
];
const HOT_WIDTH = 3.4;

export function createAccents(): Accents {
  const [falling, rising] = [UPPER, LOWER].map((line) => extruded(drawingOf(line), DEPTH)) as [Group, Group];
  const { ribbons, ribbonCamera, hang } = createRibbons();
  const group = new Group().add(falling, rising);
  falling.position.z = rising.position.z = PLACE;

  return {
    group,
    ribbons,
    ribbonCamera,
    update(t, projection) {
      const { upper, lower } = TUBES;
      falling.visible = t >= upper[0] && t <= RIBBONS.alone;
      falling.position.y = -200 * (1 - smooth(...upper, t));
      rising.visible = t >= lower[0];
      rising.position.y = 220 * (1 - smooth(...lower, t));
      rising.scale.x = 1 + 0.14 * smooth(3.9, 4.2, t);
      rising.position.x = (WIDTH / 2) * (1 - rising.scale.x);
      ribbons.visible = t > RIBBONS.from;
      if (ribbons.visible) hang(t, projection);
    },
  };
}

function drawingOf({ tubes, end, way }: typeof UPPER | typeof LOWER): string {
  const casing = LAYERS[0]!.width;
  const far = end + way * LENGTH;
  const solids = LAYERS.map(({ width, colour }) => {
    const strips = tubes.map((middle) => {
      const [left, right] = [middle - width / 2, middle + width / 2];
      // The casing closes the tube at its end, too.
      const near = end + way * (casing - width);
      return `M${left} ${left + near}L${right} ${right + near}V${right + far}L${left} ${left + far}Z`;
    });
    return `<path fill="${colour}" d="${strips.join("")}"/>`;
  });
  const lines = tubes.map((x) => `M${x} ${x + end + way * casing}V${x + far}`);
  const hot = `fill="none" stroke="${PALETTE.tube.hot}" stroke-width="${HOT_WIDTH}"`;
  return `<svg>${solids.join("")}<path ${hot} d="${lines.join("")}"/></svg>`;
}

/** Faces give light themselves and take none. Far away, depth alone would not keep a layer before the ones below it. */
function faceMaterial(colour: string, layer: number): ShaderMaterial {
  return new ShaderMaterial({
    side: DoubleSide,
    polygonOffset: true,
    polygonOffsetUnits: -40 * layer,
    polygonOffsetFactor: -layer,
    uniforms: { color: { value: new Color(colour) } },
    vertexShader: `
void main() {
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}`,
    fragmentShader: `
uniform vec3 color;
void main() {
  gl_FragColor = vec4(color, 1.0);
  #include <colorspace_fragment>
}`,
  });
}

/** Shapes become solids, with their fronts in the plane. Lines lie flat before them. */
function extruded(drawing: string, depth: number): Group {
  const group = new Group();
  for (const [i, path] of new SVGLoader().parse(drawing).paths.entries()) {
    const style = path.userData!["style"] as StrokeStyle & { fill: string; stroke?: string };
    if (style.fill !== "none") {
      const materials = [faceMaterial(style.fill, i), faceMaterial(PALETTE.tube.side, i)];
      group.add(placed(new Mesh(solidOf(path.toShapes(), depth), materials), -LAYER * i));
    } else if (style.stroke && style.stroke !== "none") {
      const material = faceMaterial(style.stroke, i);
      for (const line of path.subPaths) {
        const stroke = SVGLoader.pointsToStroke(line.getPoints(32), style);
        if (stroke) group.add(placed(new Mesh(stroke, material), -0.5));
      }
    }
  }
  return group;
}

function placed(mesh: Mesh, z: number): Mesh {
  mesh.position.z = z;
  mesh.frustumCulled = false;
  return mesh;
}

/** First the fronts and then the sides of all pieces, so that each kind is drawn at once. */
function solidOf(shapes: Shape[], depth: number): BufferGeometry {
  const solid = new ExtrudeGeometry(shapes, { depth, bevelEnabled: false, curveSegments: 16, steps: 1 });
  const { position } = solid.attributes as { position: BufferAttribute };
  const places: number[] = [];
  const geometry = new BufferGeometry();
  for (const material of [0, 1]) {
    const first = places.length / 3;
    for (const { start, count, materialIndex } of solid.groups) {
      for (let vertex = start; materialIndex === material && vertex < start + count; vertex++) {
        places.push(position.getX(vertex), position.getY(vertex), depth - position.getZ(vertex));
      }
    }
    geometry.addGroup(first, places.length / 3 - first, material);
  }
  solid.dispose();
  geometry.setAttribute("position", new BufferAttribute(new Float32Array(places), 3));
  return geometry;
}

// ---- Ribbons

const ROWS = 31;
/** Where they hang on the plane, and how far to the right they come from. */
const HANGING = [
  { top: 793, corners: [761, 73, 799, 111] },
  { top: 803, corners: [803, 115, 839, 153] },
] as const;

function createRibbons() {
  const geometry = new BufferGeometry();
  const position = new BufferAttribute(new Float32Array(HANGING.length * ROWS * 2 * 3), 3);
  position.usage = DynamicDrawUsage;
  geometry.setAttribute("position", position);
  const faces: number[] = [];
  for (let row = 0; row < HANGING.length * ROWS; row++) {
    const first = row * 2;
    if (row % ROWS < ROWS - 1) faces.push(first, first + 1, first + 2, first + 1, first + 3, first + 2);
  }
  geometry.setIndex(faces);
  const ribbons = new Mesh(geometry, faceMaterial(PALETTE.accent, 0));
  ribbons.frustumCulled = false;
  const corner = new Vector4();

  function hang(t: number, projection: Matrix4): void {
    const topWidth = mix(16, 7, smooth(RIBBONS.from, 4.17, t));
    const depth = PLACE * (1 - smooth(4.02, 4.18, t));
    for (const [ribbon, { top, corners }] of HANGING.entries()) {
      for (let edge = 0; edge < 2; edge++) {
        corner.set(corners[edge * 2]!, corners[edge * 2 + 1]!, depth, 1).applyMatrix4(projection);
        const x = ((corner.x / corner.w + 1) * WIDTH) / 2;
        const y = ((1 - corner.y / corner.w) * HEIGHT) / 2;
        for (let row = 0; row < ROWS; row++) {
          const share = row / (ROWS - 1);
          const vertex = (ribbon * ROWS + row) * 2 + edge;
          position.setXYZ(vertex, mix(top + edge * topWidth, x, share ** 9), mix(-80, y, share), 0);
        }
      }
    }
    position.needsUpdate = true;
  }
  return { ribbons, ribbonCamera: new OrthographicCamera(0, WIDTH, 0, HEIGHT, -100, 100), hang };
}
