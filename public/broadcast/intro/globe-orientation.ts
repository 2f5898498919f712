// The globe's way ends on one place for every film. Tonight's venue is turned to where that place would be.

import { MathUtils, Quaternion, Vector3 } from "three";
import { wrap } from "../../js/scene/numbers";
import { LANDING } from "../intro-2/timeline";

const NORTH = new Vector3(0, 1, 0);
const EAST = new Vector3(1, 0, 0);

/** Answers the same quaternion each time, with new numbers. */
export function createGlobeTarget(latitude: number, longitude: number): (progress: number) => Quaternion {
  const [landingLatitude, landingLongitude] = LANDING;
  // The shorter way around.
  const eastwards = wrap(landingLongitude - longitude + 180, 360) - 180;
  const northwards = landingLatitude - latitude;
  const rotation = new Quaternion();
  const upright = new Quaternion().setFromAxisAngle(NORTH, MathUtils.degToRad(-longitude));
  const tilt = new Quaternion();
  return (progress) => {
    if (progress === 0) return rotation.identity();
    rotation.setFromAxisAngle(NORTH, MathUtils.degToRad(longitude + eastwards * progress));
    tilt.setFromAxisAngle(EAST, MathUtils.degToRad(-northwards * progress));
    return rotation.multiply(tilt).multiply(upright);
  };
}
