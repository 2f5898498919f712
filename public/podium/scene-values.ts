// What the ceremony's scenes show at this moment, for whoever looks at the film in a browser or checks it in a test.

import { Vector3 } from "three";
import { EVENT_SCREEN, SERIES_SIDE } from "../broadcast/podium-3d/panels";
import type { CinematicComposition } from "../broadcast/podium-cinematic/composition";

export function sceneValues({ podium, champagne, cars }: CinematicComposition["scenes"]): object {
  const seriesSides: string[] = [];
  podium.scene.traverse(({ name, userData }) => {
    if (name.startsWith(SERIES_SIDE.prefix)) seriesSides.push(userData["seriesName"]);
  });
  const { count, nearCount, supporters } = podium.crowd;
  const { printLayout, printDate } = champagne.panel.userData;
  const heightInPicture = (y: number) =>
    new Vector3(printLayout.roundLeft, y, champagne.panel.position.z).project(champagne.camera).y;
  return {
    drivers: podium.drivers,
    seriesName: podium.event.seriesName,
    flagDrivers: podium.event.flagDrivers,
    screen: podium.scene.getObjectByName(EVENT_SCREEN.name)?.userData["screen"],
    seriesSides,
    crowd: { count, nearCount, supporters },
    crowdFlagCountries: podium.flags
      .filter(({ attachment }) => attachment === "crowd")
      .map(({ country }) => country),

    signature: champagne.data,
    printLayout,
    signaturePrintDate: printDate,
    signaturePrintBounds: [printLayout.roundTop, printLayout.roundBottom].map(heightInPicture),

    carCalibration: cars.calibration,
    carGrounds: cars.carGrounds,
    carPlacements: cars.carRoots.map(({ userData }) => userData["placement"]),
    carPerspective: { fov: cars.camera.fov, aspect: cars.camera.aspect, distance: cars.cameraDistance },
    carScreenSizes: cars.screenSizes(),
  };
}
