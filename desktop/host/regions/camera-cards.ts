// What the operator can call up of the car on camera: its driver's name, and the corner that it drives through. Where there is
// neither, the panel must not say that it is on air.

import type { Configuration } from "../../../contract/configuration";
import type { LivePositionsRecord, Position } from "../../../contract/positions";
import { type Region, type RegionItem, regionOf } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { hidesSpectator } from "../../../public/js/spectator-filter";
import { driversOf } from "../drivers";
import type { Schedule } from "./schedule";

export interface CameraCardsParts {
  schedule: Pick<Schedule, "provide" | "following">;
  live(): LivePositionsRecord;
  /** In the picture, also in that of a replay. */
  carInPicture(): number;
  session(): SessionInfoRecord;
  config(): Configuration;
  /** The car class that the region is limited to, when it is. */
  classOf(region: Region): number | undefined;
  /** The maps know the circuit. */
  isCircuitKnown(): boolean;
}

export function provideCameraCards(parts: CameraCardsParts): void {
  const { schedule, live, carInPicture, session, config, classOf, isCircuitKnown } = parts;

  function provide(
    item: RegionItem,
    why: string,
    isThere: (carIdx: number, car?: Position) => boolean,
  ): void {
    schedule.provide(item, () => {
      const { positions, meta } = live();
      // Whoever sets his graphics up before any session sees where the sign will stand, but there is nobody to name.
      if (positions.length === 0)
        return item === "corner" ? { ready: {} } : { refused: "show.nothingToShow" };
      // The replay's camera looks at a car of another moment.
      const isReplayed = schedule.following().includes(regionOf(item));
      const car = positions.find(({ carIdx }) => carIdx === meta.camCarIdx);
      const onlyClass = item === "nametag" ? classOf(regionOf(item)) : undefined;
      const seen = positions.find(({ carIdx }) => carIdx === carInPicture());
      if (seen && onlyClass !== undefined && seen.carClassId !== onlyClass)
        return { refused: "show.otherClass" };
      return isReplayed || isThere(meta.camCarIdx, car) ? { ready: {} } : { refused: why };
    });
  }

  provide("nametag", "show.noNameTag", (carIdx) => {
    const driver = driversOf(session()).get(carIdx);
    return (
      driver !== undefined && !driver.isPaceCar && !hidesSpectator(driver, config().nametag.showSpectators)
    );
  });
  provide("corner", "show.noCorner", (_, car) =>
    Boolean(car && car.lapDistPct >= 0 && !car.isInPit && isCircuitKnown()),
  );
}
