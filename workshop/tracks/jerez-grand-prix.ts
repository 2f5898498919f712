import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

/** Motorcycles take this and the next too, but no chicane between them. */
export const toSenna: Section[] = [
  straight(390),
  right(79, 60, 1, "Expo 92"),
  straight(172),
  right(119, 32, 2, "Michelin"),
  straight(314),
  left(34, 130, 3),
  straight(69),
  left(90, 80, 4),
  straight(131),
  right(103, 100, 5, "Sito Pons"),
  straight(677),
  right(156, 33, 6, "Dani Pedrosa"),
  straight(267),
  left(70, 60, 7),
  straight(129),
  left(50, 110, 8),
];

export const fromCriville: Section[] = [
  right(29, 170, 13, "Álex Crivillé"),
  straight(51),
  right(83, 90, 14, "Ferrari"),
  straight(48),
  left(125, 16, 15, "Jorge Lorenzo"),
  straight(357),
];

/** The start line and what stands beside it are the same for every layout. */
export const start = {
  pitLane: [[-230, 7], ...beside(-170, 200, 18), [270, 7]],
  around: [...paddock(-130, 150, 37), grandstand(-150, 150, -28)],
} satisfies Partial<CircuitDescription>;

export default {
  id: 473,
  name: "Jerez",
  lapM: 4427,
  widthM: 12,
  land: "dry",
  headingDeg: 0,
  sections: [
    ...toSenna,
    straight(84),
    right(40, 15, 9, "Ayrton Senna"),
    straight(35),
    left(49, 15, 10, "Ayrton Senna"),
    straight(111),
    right(93, 50, 11, "Peluqui"),
    straight(178),
    right(76, 60, 12, "Peluqui"),
    straight(189),
    ...fromCriville,
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(667, 691, -62),
    grandstand(2317, 2345, -62),
    grandstand(3901, 3943, -62),
    grandstand(3220, 3246, -62),
  ],
} satisfies CircuitDescription;
