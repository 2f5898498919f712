// The camera from which the cars' pictures were taken. The scene must look from the same place, or they seem to lie on the ground.

const DEGREE = Math.PI / 180;

export const CALIBRATION = Object.freeze({
  /** From +z towards +x. */
  bearing: 39.25 * DEGREE,
  /** Between the line of sight and the ground. */
  elevation: 31.27 * DEGREE,
  /** Of a picture 508 pixels wide. */
  pixelsPerMetre: 90,
  /** Metres of ground across the whole picture, at the camera's distance. */
  viewWidth: 21,
});
