// A misfit makes no noise: a patch that finds no cloth is left out, and a part with another name stays as it was. So the three are
// dressed here with the files that the ceremony loads.
import { readFileSync } from "node:fs";
import { Box3, BufferGeometryLoader, Group, Mesh, type Object3D, Raycaster, Texture, Vector3 } from "three";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { beforeAll, expect, test, vi } from "vitest";
import { type PersonFigure, person } from "../podium-3d/people";
import { type SeatedFigure, seatedDriver } from "../podium-3d/seated-driver";
import { readShapes } from "../podium-3d/shapes";
import type { SeatedFile, StandingFile } from "../podium-sequence/assets";
import { DRIVERS } from "../podium-sequence/event";
import { restyleDrivers, restyleRoomDrivers } from "./drivers";

let standing: PersonFigure[];
let seated: SeatedFigure[];

beforeAll(async () => {
  vi.stubGlobal("document", { createElement: () => ({ getContext: () => pen }) });
  const read = (file: string) => JSON.parse(readFileSync(`public/broadcast/${file}`, "utf8"));
  const hairAsset = {
    geometry: new BufferGeometryLoader().parse(read("podium-3d/assets/male-hair.json")),
    map: new Texture(),
    normalMap: new Texture(),
  };
  const shared = { faceMap: new Texture(), hairAsset };
  const logo = { width: 400, height: 100 } as HTMLImageElement;
  const model = readFileSync("public/broadcast/podium-cinematic/assets/cap.glb");
  const { scene } = await new GLTFLoader().parseAsync(Uint8Array.from(model).buffer, "");
  const cap = { geometry: shownIn(scene)[0]!.geometry, detail: logo } as never;
  const sources = { brandLogo: logo, seriesLogo: logo, capAssets: cap };

  const upright = { ...readShapes<StandingFile>(read("podium-3d/assets/ceremony-people.json")), ...shared };
  standing = [...DRIVERS.map((driver) => person(upright, driver)), person(upright, { official: true })];
  const stage = new Group();
  stage.add(...standing.map(({ root }) => root));
  standing[0]!.root.position.set(-2.2, 3.16, 0.63);
  restyleDrivers({ people: standing, drivers: DRIVERS }, sources);

  const sitting = { ...readShapes<SeatedFile>(read("podium-room/assets/seated-people.json")), ...shared };
  seated = DRIVERS.map((driver) => seatedDriver(sitting, driver, new Texture()));
  restyleRoomDrivers({ people: seated }, DRIVERS, sources);
}, 120_000);

test("every patch finds its cloth", () => {
  for (const { root } of standing.slice(0, 3)) {
    expect(patchesOf(root)).toEqual(["v2-back-name", ...new Array(5).fill("v2-suit-patch")]);
  }
  for (const { root } of seated) {
    expect(patchesOf(root)).toEqual(["v2-back-name", ...new Array(3).fill("v2-suit-patch")]);
  }
  expect(patchesOf(standing[3]!.root)).toEqual([]);
});

test("no logo on a chest reaches over the seam below the arm", () => {
  for (const { root, suit } of standing.slice(0, 3)) {
    const [places, cut] = ["position", "tailoring"].map((name) => suit.geometry.getAttribute(name));
    /** From the middle to the seam that runs down from the arm. */
    let seam = Number.POSITIVE_INFINITY;
    for (let i = 0; i < places!.count; i++) {
      const side = Math.abs(cut!.getX(i));
      const isBeside = side < 0.2 && side - 0.1 * Math.abs(cut!.getY(i) - 1.12) > 0.1255;
      if (isBeside && Math.abs(places!.getY(i) - 1.34) < 0.02)
        seam = Math.min(seam, Math.abs(places!.getX(i)));
    }
    const onChest = shownIn(root).flatMap(({ name, geometry }) => {
      const { min, max } = new Box3().setFromBufferAttribute(geometry.getAttribute("position") as never);
      return name === "v2-suit-patch" && min.z > 0.1 && min.y > 1.25 && max.x - min.x > 0.08
        ? { min, max }
        : [];
    });
    expect(onChest).toHaveLength(2);
    for (const { min, max } of onChest) expect(seam).toBeGreaterThan(Math.max(-min.x, max.x));
  }
});

test("nothing shows twice: caps, hair and names that were replaced are hidden", () => {
  for (const { root } of [...standing.slice(0, 3), ...seated]) {
    const hidden = ["fitted-six-panel-cap", "fitted-textured-male-hair", "driver-name-back"];
    for (const name of hidden) expect(root.getObjectByName(name)).toHaveProperty("visible", false);
  }
});

test("one head serves all, so one shell of hair does too", () => {
  const shells = [...standing.slice(0, 3), ...seated].map(({ root }) =>
    root.getObjectByName("v2-short-hair"),
  );
  expect(new Set(shells.map((shell) => (shell as Mesh).geometry)).size).toBe(1);
});

test("who was dressed stands where he stood", () => {
  const { root } = standing[0]!;
  expect(root.position.toArray()).toEqual([-2.2, 3.16, 0.63]);
  expect(root.parent!.children).toHaveLength(4);
});

test("seen from all sides, caps cover the skull and collars close around the neck", () => {
  for (const { root, head, suit } of standing.slice(0, 3)) {
    root.updateWorldMatrix(true, true);
    const cap = head.getObjectByName("podium-cap") as Mesh;
    const collar = shownIn(suit.parent!).find(({ geometry }) => geometry.type === "CylinderGeometry")!;
    const skin = shownIn(head).filter((part) => part !== cap);
    const [crown, neck] = [cap, collar].map((part) => new Box3().setFromObject(part));
    for (let side = 0; side < 24; side++) {
      const into = new Vector3(0, 0, -1).applyAxisAngle(new Vector3(0, 1, 0), (side * Math.PI) / 12);
      /** How far the ray comes before it meets one of them on the near side. */
      const depth = (box: Box3, y: number, parts: Mesh[]) => {
        const from = box.getCenter(new Vector3()).setY(y).addScaledVector(into, -0.5);
        return new Raycaster(from, into, 0, 0.5).intersectObjects(parts, false)[0]?.distance;
      };
      for (let y = crown!.max.y; y > crown!.min.y; y -= 0.02) {
        const cloth = depth(crown!, y, [cap]);
        const bare = depth(crown!, y, skin);
        if (cloth && bare) expect(bare - cloth, `cap, side ${side}`).toBeGreaterThan(0);
      }
      const edge = neck!.max.y - 0.004;
      const gap = depth(neck!, edge, skin)! - depth(neck!, edge, [collar])!;
      expect(gap, `collar, side ${side}`).toBeLessThan(0.014);
    }
  }
});

/** Without what is hidden together with its parents. */
function shownIn(root: Object3D): Mesh[] {
  if (!root.visible) return [];
  return [...(root instanceof Mesh ? [root] : []), ...root.children.flatMap(shownIn)];
}

function patchesOf(root: Object3D): string[] {
  const names: string[] = [];
  root.traverse(({ name, visible }) => {
    if (name.startsWith("v2-") && name !== "v2-short-hair" && visible) names.push(name);
  });
  return names.sort();
}

/** Paints nothing. Figures are judged by their shape here. */
const pen: unknown = new Proxy(
  {
    measureText: () => ({ width: 300 }),
    getImageData: () => ({ data: [] }),
    createLinearGradient: () => ({ addColorStop: () => {} }),
    createRadialGradient: () => ({ addColorStop: () => {} }),
  },
  { get: (known, name) => Reflect.get(known, name) ?? (() => {}) },
);
