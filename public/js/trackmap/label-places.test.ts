import { expect, test } from "vitest";
import { arrangeLabels, type LabelledDot, labelShape, type Moment } from "./label-places";
import { measureRoad } from "./road-places";

const PICTURE = { width: 480, height: 450 };
const PICTURE_MS = 1000 / 60;
const SOMEWHERE = { x: 0, y: 0 };

const labelledDot = (): LabelledDot => ({
  now: SOMEWHERE,
  soon: SOMEWHERE,
  later: SOMEWHERE,
  shape: labelShape(6, { width: 20, height: 13 }, 0.6),
  place: -1,
  isLeaving: false,
  opacity: 0,
});

/** On a round circuit. */
const placeAt = (laps: number) => ({
  x: 240 + 150 * Math.cos(laps * 2 * Math.PI),
  y: 225 + 150 * Math.sin(laps * 2 * Math.PI),
});

function overlap({ now, shape, place }: LabelledDot, other: LabelledDot): number {
  const own = shape.places[place]!;
  const others = other.shape.places[other.place]!;
  const apartX = Math.abs(now.x + own.x - other.now.x - others.x);
  const apartY = Math.abs(now.y + own.y - other.now.y - others.y);
  return Math.min(shape.width - apartX, shape.height - apartY);
}

test("labels of a close field never lie over each other, and the most important ones are always there", () => {
  // Each car laps the circuit in its own time, so that all of them meet and pass.
  const dots = Array.from({ length: 24 }, labelledDot);
  let shown = 0;
  let deepest = 0;
  const pictures = 60 * 60;
  for (let turn = 0; turn < pictures; turn++) {
    dots.forEach((dot, i) => {
      const lapsAt = (seconds: number) => -i * 0.012 + seconds * (0.012 + ((i * 7) % 5) * 0.0004);
      dot.now = placeAt(lapsAt(turn / 60));
      dot.soon = placeAt(lapsAt(turn / 60 + 1.5));
      dot.later = placeAt(lapsAt(turn / 60 + 4));
    });
    arrangeLabels(dots, PICTURE_MS, PICTURE, turn);
    const visible = dots.filter(({ opacity }) => opacity > 0);
    visible.forEach((dot, i) => {
      for (const other of visible.slice(0, i)) deepest = Math.max(deepest, overlap(dot, other));
    });
    shown += visible.length;
    if (turn > 30) expect(dots.slice(0, 2).filter(({ place }) => place < 0)).toEqual([]);
  }
  expect(deepest).toBeLessThan(1);
  expect(shown / pictures).toBeGreaterThan(12);
});

test("a dot may lose its label while it shows, and gets a new one like any other", () => {
  const dot = { ...labelledDot(), now: placeAt(0), soon: placeAt(0), later: placeAt(0) };
  const { shape } = dot;
  for (let turn = 0; turn < 30; turn++) arrangeLabels([dot], PICTURE_MS, PICTURE, turn);
  expect(dot).toMatchObject({ place: 0, opacity: 1 });
  dot.shape = { ...shape, places: [] };
  arrangeLabels([dot], PICTURE_MS, PICTURE, 30);
  expect(dot).toMatchObject({ place: -1, opacity: 0 });
  dot.shape = shape;
  arrangeLabels([dot], PICTURE_MS, PICTURE, 36);
  expect(dot).toMatchObject({ place: 0, opacity: 0 });
});

const placesAt = (x: number) => {
  const place = { x, y: 200 };
  return { now: place, soon: place, later: place };
};
const standingAt = (x: number): LabelledDot => ({ ...labelledDot(), ...placesAt(x) });

test("a label stays in the picture while its dot drives along the edge", () => {
  const dot = standingAt(200);
  const placeIn = (seconds: number) => ({ x: 240 + 225 * Math.sin(seconds / 8), y: 200 });
  let cut = 0;
  for (let turn = 0; turn < 60 * 50; turn++) {
    const s = turn / 60;
    Object.assign(dot, { now: placeIn(s), soon: placeIn(s + 1.5), later: placeIn(s + 4) });
    arrangeLabels([dot], PICTURE_MS, PICTURE, turn);
    const left = dot.now.x + (dot.shape.places[dot.place]?.x ?? 0);
    if (dot.opacity > 0 && (left < 0 || left + dot.shape.width > PICTURE.width)) cut++;
  }
  expect(cut).toBe(0);
  expect(dot.opacity).toBe(1);
});

test("a label goes back to its usual place once its dot is alone", () => {
  const leader = standingAt(200);
  const second = standingAt(205);
  const play = (pictures: number) => {
    for (let turn = 0; turn < pictures; turn++) arrangeLabels([leader, second], PICTURE_MS, PICTURE, turn);
  };
  play(30);
  expect([leader.place, second.place]).toEqual([0, 1]);
  Object.assign(second, placesAt(300));
  play(60);
  expect(second).toMatchObject({ place: 0, opacity: 1 });
});

test("a label that had to go far comes nearer as soon as there is room, though not at its usual place", () => {
  const [leader, second] = [standingAt(200), standingAt(205)];
  const steps = [-20, -40, -60, -80, -100].map((y) => ({ x: -10, y }));
  for (const { shape } of [leader, second]) shape.places = steps;
  const play = () => {
    for (let turn = 0; turn < 60; turn++) arrangeLabels([leader, second], PICTURE_MS, PICTURE, turn);
  };
  Object.assign(leader.shape, { height: 70 });
  play();
  expect(second.place).toBeGreaterThan(2);
  Object.assign(leader.shape, { height: 13 });
  play();
  expect(second).toMatchObject({ place: 1, opacity: 1 });
});

test("a label makes room for a car that stays under it, not for one that passes", () => {
  const [leader, second, third] = [standingAt(60), standingAt(100), standingAt(200)];
  const passing = { ...standingAt(300), shape: { ...leader.shape, places: [] } };
  const play = () => {
    for (let turn = 0; turn < 30; turn++)
      arrangeLabels([leader, second, third, passing], PICTURE_MS, PICTURE, turn);
  };
  play();
  const { x, y } = third.shape.places[0]!;
  passing.now = { x: 200 + x + 10, y: 200 + y + 6 };
  play();
  expect(third).toMatchObject({ place: 0, opacity: 1 });
  passing.soon = passing.now;
  play();
  expect(third).toMatchObject({ place: 1, opacity: 1 });
});

test("no label lies on a road that its car isn't on, unless an important one has no other place", () => {
  // Out along y = 200 and back along y = 176, like two straights beside each other.
  const placeOnRoad = (pathPct: number) =>
    pathPct < 0.5 ? { x: 40 + 800 * pathPct, y: 200 } : { x: 840 - 800 * pathPct, y: 176 };
  const road = measureRoad(placeOnRoad, 3);
  const arrange = (dots: LabelledDot[], isBlocked = false) => {
    const misleads = (dot: LabelledDot, _: Moment, left: number, top: number) =>
      isBlocked || road.isOther((dot.now.x - 40) / 800, left, top, dot.shape);
    for (let turn = 0; turn < 60; turn++) {
      arrangeLabels(dots, PICTURE_MS, { ...PICTURE, misleads }, turn, 1);
    }
  };
  const dots = [standingAt(150), standingAt(240)];
  arrange(dots);
  for (const { now, shape, place } of dots) expect(now.y + shape.places[place]!.y).toBeGreaterThan(180);
  arrange(dots, true);
  expect(dots.map(({ opacity }) => opacity)).toEqual([1, 0]);
});

test("beside the car that viewers look for stands no label but its own, whoever fights with it", () => {
  const [onCamera, rival, third] = [standingAt(200), standingAt(207), standingAt(214)];
  const gapsBeside = () => {
    for (let turn = 0; turn < 60; turn++) {
      arrangeLabels([onCamera, rival, third], PICTURE_MS, PICTURE, turn, 3);
    }
    return [rival, third].flatMap(({ now, shape, place }) => {
      const at = shape.places[place];
      if (!at) return [];
      const aside = (middle: number, from: number, size: number) =>
        Math.max(0, from - middle, middle - from - size);
      const right = aside(onCamera.now.x, now.x + at.x, shape.width);
      return Math.max(right, aside(onCamera.now.y, now.y + at.y, shape.height));
    });
  };
  expect(Math.min(...gapsBeside())).toBeLessThan(1.5 * onCamera.shape.dotRadius);
  onCamera.isLookedFor = true;
  expect(Math.min(...gapsBeside())).toBeGreaterThan(1.5 * onCamera.shape.dotRadius);
  expect(onCamera).toMatchObject({ opacity: 1 });
});
