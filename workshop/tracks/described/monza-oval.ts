import { beside, grandstand, paddock } from "../beside-the-track";
import { type CircuitDescription, right, straight } from "../description";

export default {
  id: 243,
  name: "Monza Oval",
  lapM: 4250,
  widthM: 14,
  headingDeg: 275,
  sections: [
    straight(720, "Rettifilo Tribune"),
    right(90, 314, 1, "Curva Nord"),
    right(90, 314, 2, "Curva Nord"),
    straight(1138),
    right(90, 310, 3, "Curva Sud"),
    right(90, 310, 4, "Curva Sud"),
    straight(430, "Rettifilo Tribune"),
  ],
  pitLane: [[-390, 7], ...beside(-310, 420, 24), [540, 7]],
  around: [...paddock(-200, 190, 44), grandstand(-260, 280, -30)],
} satisfies CircuitDescription;
