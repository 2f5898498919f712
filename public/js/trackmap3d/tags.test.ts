import { PerspectiveCamera } from "three";
import { expect, test, vi } from "vitest";
import type { Director } from "./camera";
import type { RaceSource } from "./race-car";
import type { Stage } from "./stage";
import { Tags } from "./tags";
import type { TrackModel } from "./track";
import { createView } from "./view";

/** Films cars from above, 100 metres of ground across 400 pixels, and gives how high each one's tag is; nothing where there is none. */
function filmTags(dist = 100): (metres: number[]) => (number | undefined)[] {
  const style = () => ({ visibility: "", transform: "", setProperty() {} });
  const createElement = () => ({ style: style(), classList: { toggle() {} }, offsetWidth: 80, append() {} });
  vi.stubGlobal("document", { createElement });
  const elements: ReturnType<typeof createElement>[] = [];
  const layer = { append: (element: (typeof elements)[0]) => elements.push(element) };
  const camera = new PerspectiveCamera(90, 1);
  camera.position.y = 50 + 1.2;
  camera.up.set(0, 0, -1);
  camera.lookAt(0, 0, 0);
  camera.updateMatrixWorld();
  const stage = { camera, size: { width: 400, height: 400 } } as Stage;
  const track = { point: (s: number) => ({ x: 0, z: -s }) } as TrackModel;
  const tags = new Tags(layer as unknown as HTMLElement, stage, track, createView());
  return (metres) => {
    const order = metres.map((s, idx) => ({ idx, s, position: idx + 1 }));
    tags.updateLabels({ order } as unknown as RaceSource, { dist } as Director, 1 / 30);
    return elements.map(({ style: { visibility, transform } }) =>
      visibility === "hidden" ? undefined : 200 - Number(/, (-?\d+)px/.exec(transform)![1]),
    );
  };
}

test("cars in one place have their tags above each other, the leader's lowest, and only as many as can be read", () => {
  const rows = [0, 1, 2, 3, 4, 5, 6].map((row) => 24 * row);
  expect(filmTags()(Array(9).fill(0))).toEqual([...rows, undefined, undefined]);
});

test("a tag doesn't flicker while its car gains and loses a metre", () => {
  const film = filmTags();
  const heights = Array.from({ length: 90 }, (_, picture) => film([0, -6 + Math.sin(picture / 3)])[1]!);
  const hops = heights.filter((height, i) => i > 0 && Math.abs(height - heights[i - 1]!) > 12);
  expect(hops.length).toBeLessThan(2);
});

test("in a crowd no tag comes up to be gone again at once", () => {
  const film = filmTags();
  const crowd = Array(7).fill(0);
  const last = Array.from({ length: 300 }, (_, picture) => film([8 * Math.sin(picture / 8), ...crowd])[7]);
  const changes = last.filter((height, i) => i > 0 && (height === undefined) !== (last[i - 1] === undefined));
  expect(changes.length).toBeLessThan(2);
});

test("seen from far away, no tag is raised out of the picture", () => {
  expect(filmTags(1000)([40, 40, 40])).toEqual([160, undefined, undefined]);
});
