// The cards that stand on the painted backdrop. That between two laps has one of its own.

export { createDriverTransition } from "./driver-card";
export { createLogoTransition } from "./logo-card";
