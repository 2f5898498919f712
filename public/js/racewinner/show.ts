// Reads whom the winner's card names. Others leave out what the host says twice, and write numbers as they stand on cars.

import type { RaceWinnerShow } from "../../../contract/feed";
import { splitDriverName } from "../driver-format";

type Winner = NonNullable<RaceWinnerShow["driver"]>;
type Told = Partial<Winner> & { number?: string; carNum?: string };

const LONGEST_NUMBER = 6;
const LONGEST_ADDRESS = 4096;

export function readWinner(show: RaceWinnerShow): RaceWinnerShow {
  const told = (show.driver ?? show) as Told;
  const { name = "", carNumber = told.number ?? told.carNum, carImageUrl = "" } = told;
  const { first, last } = splitDriverName(name);
  const driver: Winner = {
    carIdx: -1,
    flairName: "",
    colors: { primary: null, secondary: null, tertiary: null },
    ...told,
    name,
    firstName: told.firstName || first,
    lastName: told.lastName || last,
    carNumber: String(carNumber ?? "")
      .replace(/[^\p{L}\p{N}-]/gu, "")
      .slice(0, LONGEST_NUMBER),
    carImageUrl: carImageUrl.length > LONGEST_ADDRESS ? "" : carImageUrl.trim(),
  };
  return { ...show, driver };
}
