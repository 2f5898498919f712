/** What lies over what in the circuit's part: its pictures are drawn one over the other, whatever is farther away. */
export const ORDER = Object.freeze({
  exitWall: 2,
  /** Buildings and trees. */
  venue: 3,
  shadows: 5,
  circuit: 10,
  startLine: 13,
  detectionPoint: 15,
  plaques: 30,
  cornerNumbers: 31,
  figures: 40,
  nameAndPartners: 45,
  fades: 60,
});
