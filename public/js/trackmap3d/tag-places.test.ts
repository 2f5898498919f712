import { expect, test } from "vitest";
import { arrangeTags, type TagSpot } from "./tag-places";

const PICTURE = { width: 800, height: 450 };
const PICTURE_S = 1 / 30;
const SIZE = { width: 100, height: 22 };
/** Above the car, beside it, and further up. */
const PLACES = [-38, -11, -62, -86].map((y) => ({ x: y === -11 ? 20 : -6, y }));

const spot = (): TagSpot => ({
  now: { x: 0, y: 0 },
  soon: { x: 0, y: 0 },
  later: { x: 0, y: 0 },
  shape: { dotRadius: 6, ...SIZE, places: PLACES },
  place: -1,
  isLeaving: false,
  isOut: false,
  opacity: 0,
  shownFor: 0,
  stoodFor: 0,
  offset: { x: 0, y: 0 },
});

test("in a bunch that passes by, no name comes only to go again, and the first two always have theirs", () => {
  const spots = Array.from({ length: 24 }, spot);
  const lives: number[] = [];
  let [shown, overlapping] = [0, 0];
  for (let turn = 0; turn < 40 * 30; turn++) {
    const before = spots.map(({ place, shownFor }) => ({ place, shownFor }));
    for (const [i, each] of spots.entries()) placeCar(each, i, turn * PICTURE_S);
    arrangeTags(spots, PICTURE, { elapsedS: PICTURE_S, turn, important: 2 });
    spots.forEach(({ place }, i) => {
      if (before[i]!.place >= 0 && place < 0) lives.push(before[i]!.shownFor);
    });
    const seen = spots.filter(({ place, isOut }) => place >= 0 && !isOut);
    shown += seen.length;
    overlapping += seen.filter((one) => seen.some((other) => other !== one && overlap(one, other))).length;
    expect(spots.slice(0, 2).every(({ place }) => place >= 0)).toBe(true);
  }
  expect(lives.length).toBeGreaterThan(20);
  expect(Math.min(...lives)).toBeGreaterThan(1);
  expect(overlapping / shown).toBeLessThan(0.05);
});

/** From left to right, each at its own speed. Every third one stops for a while, which nobody could foresee. */
function placeCar(car: TagSpot, i: number, now: number): void {
  const isFollowed = i < 2;
  const speed = isFollowed ? 0 : 40 + ((i * 7) % 11) * 6;
  const stops = i % 3 === 0 && now > 8 && now < 12;
  const driven = i % 3 === 0 && now > 8 ? Math.max(8, now - 4) : now;
  const x = isFollowed ? 300 + 150 * i : speed * driven - 60 * i;
  const y = 200 + (i % 5) * 40;
  const inSeconds = (seconds: number) => ({ x: x + (stops ? 0 : speed * seconds), y });
  Object.assign(car, { now: { x, y }, soon: inSeconds(1.5), later: inSeconds(3) });
  car.isOut = x < 0 || x > PICTURE.width;
}

function overlap(one: TagSpot, other: TagSpot): boolean {
  const apartX = Math.abs(one.now.x + one.offset.x - other.now.x - other.offset.x);
  const apartY = Math.abs(one.now.y + one.offset.y - other.now.y - other.offset.y);
  return apartX < SIZE.width - 2 && apartY < SIZE.height - 2;
}
