// A name tag's page names the driver on whom the camera rests, by itself. One that opens in the middle has to know since when, and
// whether the others have named him already, or viewers of one output would see a tag that all others have had.

import type { CameraRest } from "../../../contract/feed";
import type { Target } from "../../../contract/regions";
import { CAMERA_SETTLE_MS } from "../../../public/js/nametag-presentation";
import { isOpenPage } from "./activities";
import type { Regions } from "./regions";

export interface CameraWatch {
  /** For every frame, also of a replay: whom viewers see. */
  see(carIdx: number): void;
  readonly inPicture: number;
  /** For every live frame. */
  follow(carIdx: number, regions: Regions): void;
  /** Whoever is in the picture next is named anew. */
  forget(): void;
  /** For a page of this output. */
  restFor(target: Target, regions: Regions): CameraRest;
}

/** The others' tags are on their way until then. */
const TOLD_MS = 1000;

export function createCameraWatch(): CameraWatch {
  let camera = restOn(-1);
  let inPicture = -1;

  return {
    see(carIdx) {
      inPicture = carIdx;
    },
    get inPicture() {
      return inPicture;
    },
    follow(carIdx, { showings }) {
      if (carIdx !== camera.carIdx) camera = restOn(carIdx);
      camera.isCalledUp ||= showings.some(
        ({ item, beganAtMs }) => item === "nametag" && beganAtMs >= camera.sinceMs,
      );
    },
    forget() {
      camera = restOn(-1);
    },
    restFor(target, { activities }) {
      const restedMs = performance.now() - camera.sinceMs;
      const others = activities.filter(
        (page) => page.item === "nametag" && page.target === target && isOpenPage(page),
      );
      const isOver = others.length > 0 && !others.some(({ active }) => active);
      return {
        carIdx: camera.carIdx,
        restedMs,
        // The operator may have seen enough of the tag before it would have come by itself.
        isNamed: camera.isCalledUp || (isOver && restedMs > CAMERA_SETTLE_MS + TOLD_MS),
      };
    },
  };
}

function restOn(carIdx: number) {
  return { carIdx, sinceMs: performance.now(), isCalledUp: false };
}
