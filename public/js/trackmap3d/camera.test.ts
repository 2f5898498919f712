import { readFileSync } from "node:fs";
import { PerspectiveCamera, Vector3 } from "three";
import { expect, test } from "vitest";
import type { Stage } from "../scene/stage";
import { Director } from "./camera";
import { Race } from "./race";
import { buildTrack } from "./track";
import { createView } from "./view";

test.each([
  ["a small oval in a narrow picture", 33, 235 / 720, 0.72, 0.95],
  ["a fast circuit from close by", 523, 16 / 9, 1, 0.95],
])("the camera keeps up with the cars on %s", (_, id, aspect, zoom, least) => {
  const record = JSON.parse(readFileSync(`public/data/tracks/${id}.json`, "utf8"));
  const track = { ...buildTrack(record, { label: "", lengthM: record.lengthM, widthM: 14 }), id };
  const race = new Race(track);
  const camera = new PerspectiveCamera(30, aspect);
  const director = new Director({ camera } as Stage, track, createView());
  director.setZoomFraction(zoom);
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
