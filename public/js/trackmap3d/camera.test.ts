import { readFileSync } from "node:fs";
import { PerspectiveCamera, Vector3 } from "three";
import { expect, test } from "vitest";
import type { Stage } from "../scene/stage";
import { Director } from "./camera";
import { LoopbackRace, Race } from "./race";
import { buildTrack, type TrackModel } from "./track";
import { createView } from "./view";

test.each([
  ["a small oval in a narrow picture", 33, 235 / 720, 0.72, 0.95],
  ["a fast circuit from close by", 523, 16 / 9, 1, 0.95],
])("the camera keeps up with the cars on %s", (_, id, aspect, zoom, least) => {
  const track = trackOf(id);
  const race = new Race(track);
  const { camera, director } = film(track, aspect, zoom);
  let [seen, followed] = [0, 0];
  for (let picture = 0; picture < 1800; picture++) {
    race.step(1 / 60);
    director.updateCamera(race, 1 / 60);
    for (const { s, lat } of director.followed) {
      const { x, z } = track.point(s, lat);
      const place = new Vector3(x, 1, z).project(camera);
      followed++;
      // Above the car there must be room for its tag.
      if (Math.abs(place.x) < 1 && place.y > -1 && place.y < 0.8) seen++;
    }
  }
  expect(seen / followed).toBeGreaterThan(least);
});

test.each([345, 523, 168])("the camera glides or cuts, and not from fight to fight (track %i)", (id) => {
  const track = trackOf(id);
  const race = new LoopbackRace(track);
  const { director } = film(track, 16 / 9, 0.9);
  const cutsAt: number[] = [];
  let fastest = 0;
  for (let picture = 0; picture < 240 * 60; picture++) {
    race.step(1 / 120);
    race.step(1 / 120);
    const from = director.pos.clone();
    director.updateCamera(race, 1 / 60);
    const metresPerSecond = 60 * from.distanceTo(director.pos);
    if (picture > 0 && metresPerSecond < 1000) fastest = Math.max(fastest, metresPerSecond);
    else cutsAt.push(race.time);
  }
  // A car does 90 by itself.
  expect(fastest).toBeLessThan(150);
  const shots = cutsAt.slice(1).map((at, i) => at - cutsAt[i]!);
  expect(Math.min(...shots)).toBeGreaterThan(9.9);
});

function trackOf(id: number) {
  const record = JSON.parse(readFileSync(`public/data/tracks/${id}.json`, "utf8"));
  return { ...buildTrack(record, { label: "", lengthM: record.lengthM, widthM: 14 }), id };
}

function film(track: TrackModel, aspect: number, zoom: number) {
  const camera = new PerspectiveCamera(30, aspect);
  const director = new Director({ camera } as Stage, track, createView());
  director.setZoomFraction(zoom);
  return { camera, director };
}
