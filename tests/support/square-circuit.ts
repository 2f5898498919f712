import type { TrackRecord } from "../../contract/track";

/** Its lap begins in one of the corners, and the others lie at each quarter of it. */
export const SQUARE_CIRCUIT: TrackRecord = {
  id: 1,
  path: "M0 0H100V100H0Z",
  viewBox: "0 0 100 100",
  cornerNumbers: [
    { x: 100, y: 0, label: "1" },
    { x: 100, y: 100, label: "2" },
    { x: 0, y: 100, label: "3" },
  ],
};
