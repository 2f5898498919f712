// Ceremonies that nobody had in mind when the podium was built: other cars, classes and logos than those of the simulated race.

import type { CeremonyContent } from "../../contract/feed";
import { behindThem, CEREMONY, ceremonyDriver as driver } from "../../tests/support/podium-page";

/** The address of a league's own, with black letters. */
export const DARK_LOGO = "/logos/leagues/5";

export const CEREMONIES: Readonly<Record<string, CeremonyContent>> = {
  "single-seaters": {
    ...CEREMONY,
    drivers: [
      driver(1, "Adaeze Okonkwo", "Nigeria", "23", ["0B8F4D", "F4F4F4", "111111"], "single-seater"),
      driver(2, "Jonas Lindqvist", "Sweden", "7", ["FFD200", "0A3C8C", "FFFFFF"], "single-seater"),
      driver(3, "Siobhán O'Reilly", "Ireland", "118", ["202024", "FF6A00", "FFFFFF"], "single-seater"),
    ],
    flagDrivers: behindThem("Brazil", "United States", "Italy", "Ghana", "Germany", "Spain", "Canada"),
    seriesName: "Formula Weekend Cup",
    track: "Interlagos",
    countryName: "Brazil",
    round: 4,
  },
  "gt-beside-prototypes": {
    ...CEREMONY,
    drivers: [
      driver(1, "Łukasz Wiśniewski", "Poland", "911", ["C8102E", "FFFFFF", "1A1A1A"], "gt"),
      driver(2, "Thiago Nascimento Barbosa", "Brazil", "63", ["F2F2F2", "1B7F3B", "F6C800"], "gt"),
      driver(3, "Bob Smith", "United States", "4", ["12264F", "E0252B", "FFFFFF"], "gt"),
    ],
    flagDrivers: behindThem("France", "United Kingdom", "Italy", "Belgium", "Germany", "Spain", "Japan"),
    seriesName: "Endurance Trophy",
    track: "Sebring",
    countryName: "United States",
    round: 2,
  },
  "dark-logo": {
    ...CEREMONY,
    drivers: [
      driver(1, "Aino Virtanen", "Finland", "5", ["111318", "2D2F36", "D6002A"], "stock-car"),
      driver(2, "Mateo Álvarez", "Argentina", "88", ["7FC4F0", "FFFFFF", "F2B705"], "stock-car"),
      driver(3, "Tāne Walker", "New Zealand", "19", ["3A3A3A", "B9F227", "000000"], "stock-car"),
    ],
    flagDrivers: behindThem("Australia", "United Kingdom", "Netherlands", "Austria"),
    seriesName: "Night Owls Racing League",
    seriesLogo: DARK_LOGO,
    track: "Daytona",
    countryName: "United States",
  },
};
