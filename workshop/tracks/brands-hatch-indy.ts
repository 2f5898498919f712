import { type CircuitDescription, left, right, straight } from "../track-description";
import { beside, grandstand, paddock, unusedTrack } from "../track-landmarks";
import { toCooper } from "./brands-hatch";

export default {
  id: 146,
  name: "Brands Hatch Indy",
  lapM: 1929,
  widthM: 11,
  land: "forest",
  headingDeg: 5,
  sections: [
    ...toCooper,
    left(33, 60, 4, "Surtees"),
    straight(71),
    right(48, 60, 5, "McLaren"),
    straight(105),
    right(154, 108, 6, "Clearways"),
    straight(91),
    right(19, 400),
    straight(99, "Brabham Straight"),
  ],
  pitLane: [[-330, 7], ...beside(-230, 190, 16), [260, 7]],
  around: [
    ...paddock(-70, 110, 39),
    grandstand(-60, 60, -30),
    grandstand(253, 296, -62),
    grandstand(595, 615, -62),
    grandstand(1430, 1487, -62),
    grandstand(855, 975, -34),
    unusedTrack(
      10,
      [0, 214, -66],
      [0, 495, -267],
      [0, 737, -498],
      [0, 746, -553],
      [0, 587, -835],
      [0, 532, -839],
      [0, 289, -710],
      [0, 272, -665],
      [0, 332, -437],
      [0, 302, -403],
      [0, 152, -389],
    ),
  ],
} satisfies CircuitDescription;
