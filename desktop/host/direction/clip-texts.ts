// What the panel says of a moment of the race.

import type { PanelText } from "../../../contract/panel-text";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { driversOf } from "../drivers";
import type { KeyMoment, MomentCar } from "../events/key-moment";

export function labelOf({ type, cars: [car], incident }: KeyMoment): PanelText {
  const params = { driver: nameOf(car) };
  switch (type) {
    case "START":
      return { code: "highlights.clip.start" };
    case "RESTART":
      return { code: "highlights.clip.restart" };
    case "YELLOW":
      return { code: "highlights.clip.yellow" };
    case "FINISH":
      return { code: "highlights.clip.finish", params };
    case "OVERTAKE":
      if (car?.place === 1) return { code: "highlights.clip.lead", params };
      // "P19" would hide why the clip is worth seeing.
      if (car?.placeInClass === 1) return { code: "highlights.clip.classLead", params };
      return { code: "highlights.clip.overtake", params: { ...params, place: car?.place ?? "" } };
    case "INCIDENT":
      return { code: `highlights.clip.${incident}`, params };
  }
}

/** What happened, and in which lap. */
export function descriptionOf(moment: KeyMoment): PanelText {
  const { type, lap, cars } = moment;
  const [driver, other] = cars.map(nameOf);
  const event: PanelText =
    type === "OVERTAKE"
      ? { code: "highlights.clip.pass", params: { driver: driver!, other: other!, place: cars[0]!.place } }
      : labelOf(moment);
  return { code: "highlights.clip.onLap", params: { lap, event } };
}

/** Whoever drives now stands for those of whom the moment only has the car. */
export function withNames(moment: KeyMoment, session: SessionInfoRecord): KeyMoment {
  const drivers = driversOf(session);
  const cars = moment.cars.map((car) =>
    car.carNum ? car : { ...car, name: drivers.get(car.carIdx)?.name ?? "" },
  );
  return { ...moment, cars };
}

function nameOf(car: MomentCar | undefined): string {
  return car?.name || `#${car?.carNum ?? ""}`;
}
