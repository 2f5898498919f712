// One message of each championship graphic, as the host sends it: for tests, and to look at pages without a season.

import type {
  CarColors,
  ChampionshipRow,
  ChampionshipShow,
  LivePointsRow,
  LivePointsShow,
  PointsByRoundShow,
  RaceResultsShow,
  ResultRow,
  StandingsDriver,
} from "../../contract/feed";
import { carImageUrl } from "../../public/js/common/car-picture";

type Person = readonly [name: string, country: string, carNumber: string, colors: string];
const PEOPLE: readonly Person[] = [
  ["Aino Lehtovaara", "Finland", "3", "0A6CFF,F4F6FB,0B1440"],
  ["Joost van der Meulen", "Netherlands", "14", "FF7A00,1B1B1F,FFFFFF"],
  ["Rafael Monteverde", "Brazil", "10", "14B86A,FFD800,0B3D91"],
  ["Kenji Morikawa", "Japan", "51", "E8E8EE,D6002A,111111"],
  ["Inês Carvalhal", "Portugal", "7", "C8102E,0F7A3C,F2C300"],
  ["Ngozi Adebanjo", "Nigeria", "07", "008F5A,FFFFFF,0A2A1C"],
  ["Callum Strathearn", "Scotland", "44", "1D4FA3,FFFFFF,8AD1FF"],
  ["Léa Fontvieille", "France", "27", "5B2DD6,FFFFFF,FF4F7B"],
  ["Mateo Quiroga-Ibáñez", "Argentina", "18", "6FC3FF,FFFFFF,F6B40E"],
  ["Jia Wu", "Singapore", "88", "FF2B3A,FFFFFF,222222"],
  ["Björn Åkerhielm", "Sweden", "9", "FFCB05,005B99,FFFFFF"],
  ["Konstantinos Papadimitropoulos", "Greece", "31", "1A73E8,FFFFFF,0A1F44"],
  ["Zeynep Karadağlı", "Türkiye", "61", "E30A17,FFFFFF,3B0006"],
  ["Tomasz Wierzbicki", "Poland", "22", "F2A900,7A1F1F,FFFFFF"],
  ["Sofie Nørskov", "Denmark", "25", "C60C30,F7F7F7,2E2E38"],
  ["Ethan Colebrook", "Australia", "77", "00843D,FFCD00,10261A"],
  ["Oksana Hrytsenko", "Ukraine", "33", "0057B7,FFD700,FFFFFF"],
  ["Lukáš Dvorník", "Czechia", "5", "3FAE49,1C2B1E,FFFFFF"],
];
const ON_CAMERA = 5;

const DRIVERS = PEOPLE.map(
  ([name, country, carNumber, colors], at): StandingsDriver => ({
    customerId: 700101 + at,
    rank: at + 1,
    name,
    country,
    isCamera: at === ON_CAMERA,
    carNumber,
    carImageUrl: carImageUrl({
      CarNumber: carNumber,
      CarScreenName: "Kestrel P2",
      CarDesignStr: `0,${colors}`,
    }),
  }),
);
const LEADER = DRIVERS[0]!;

const shown = (eventId: string, durationMs: number) =>
  ({ active: true, eventId, durationMs, elapsedMs: 0, preview: false }) as const;
const SERIES = { seriesName: "Simulated Season", scope: "allDivisions", isUndivided: false } as const;

const TOTALS = [156, 149, 141, 138, 102, 95, 71, 64, 50, 38, 31, 24, 18, 12, 8, 5, 2, 0];
const standingsRows = DRIVERS.map((driver, at): ChampionshipRow => {
  const points = TOTALS[at]!;
  const dropPoints = at < 8 ? [6, 0] : [];
  return { ...driver, points, dropPoints, minToGain: at === 0 ? null : TOTALS[at - 1]! - points + 1 };
});

/** The leader stands first on each page of ten. */
const inPages = <Row>([leader, ...others]: readonly Row[]): Row[][] =>
  [others.slice(0, 9), others.slice(9)].map((rows) => [leader!, ...rows]);

export const CHAMPIONSHIP: ChampionshipShow = {
  ...shown("championship-1", 40_000),
  ...SERIES,
  featured: LEADER,
  round: 10,
  pages: inPages(standingsRows),
};

const POINTS = [25, 18, 15, 12, 10, 8, 6, 4, 2, 1];
export const RACE_RESULTS: RaceResultsShow = {
  ...shown("raceresults-1", 30_000),
  seriesName: SERIES.seriesName,
  featured: LEADER,
  round: 11,
  eventName: "Okayama International Circuit",
  cardTitle: "RACE",
  script: "Results",
  track: "Okayama",
  title: "RACE RESULTS",
  featuredTitle: "WINNER",
  podium: DRIVERS.slice(0, 3),
  timed: false,
  columns: ["POS", "", "DRIVER", "BEST LAP", "TIME", "POINTS"],
  pages: inPages(
    DRIVERS.map((driver, at): ResultRow => {
      const time =
        at === 0 ? "34 LAPS" : at === 17 ? "OUT" : at > 12 ? "+1 LAP" : `+${(at * 4.317).toFixed(3)}`;
      return {
        ...driver,
        cells: [
          { kind: "bestLap", text: `1:2${4 + Math.floor(at / 5)}.${317 + 23 * at}` },
          { kind: "time", text: time },
          { kind: "points", text: String(POINTS[at] ?? 0) },
        ],
      };
    }),
  ),
};

const ROUNDS = [
  ["Imola", "Italy"],
  ["Spa", "Belgium"],
  ["Suzuka", "Japan"],
  ["Road America", "United States"],
  ["Interlagos", "Brazil"],
  ["Phillip Island", "Australia"],
  ["Brands Hatch", "England"],
  ["Nürburgring", "Germany"],
  ["Barcelona", "Spain"],
  ["Zandvoort", "Netherlands"],
  ["Okayama", "Japan"],
] as const;

export const POINTS_BY_ROUND: PointsByRoundShow = {
  ...shown("pointsbyround-1", 30_000),
  ...SERIES,
  featured: standingsRows[2]!,
  rounds: ROUNDS.map(([track, country], at) => ({
    number: at + 1,
    track,
    country,
    isPending: at === ROUNDS.length - 1,
  })),
  drivers: standingsRows.slice(0, 5).map((driver, column) => ({
    ...driver,
    isFeatured: column === 2,
    scores: ROUNDS.map((_, round) => {
      const points = POINTS[(round * 3 + column * 2) % 7]!;
      if (round === ROUNDS.length - 1) return { state: "pending", points: 0 };
      if (round === column * 2 + 1) return { state: "absent", points: 0 };
      return { state: points === 6 ? "dropped" : "scored", points };
    }),
  })),
  best: { counted: 8, of: 12 },
  drops: 2,
};

const colorsOf = (at: number): CarColors => {
  const [primary, secondary, tertiary] = PEOPLE[at]![3].split(",").map((color) => `#${color}`);
  return { primary: primary!, secondary: secondary!, tertiary: tertiary! };
};

/** What he had before the race, and has now. */
function pointsRow(at: number, rank: number, basePoints: number, liveGain: number, isLive = false) {
  const { customerId, name, country: flairName, carNumber, carImageUrl, isCamera } = DRIVERS[at]!;
  const driver = { customerId, carIdx: at + 1, name, flairName, carNumber, carImageUrl, isCamera };
  const live = basePoints + liveGain;
  return {
    ...driver,
    colors: colorsOf(at),
    rank,
    basePoints,
    totalPoints: isLive ? live : basePoints,
    liveGain: isLive ? liveGain : null,
    projectedLiveGain: liveGain,
    projectedTotalPoints: live,
  } satisfies LivePointsRow;
}

export const LIVE_POINTS: LivePointsShow = {
  ...shown("livepoints-1", 8000),
  mode: "RACE",
  title: "Live Points",
  sessionNum: 2,
  featured: pointsRow(ON_CAMERA, 6, 95, 15),
  rows: [
    pointsRow(0, 1, 156, 4),
    pointsRow(1, 2, 149, 18),
    pointsRow(2, 3, 141, 7),
    pointsRow(3, 4, 138, 12),
  ],
  topLiveRows: [
    pointsRow(1, 1, 149, 18, true),
    pointsRow(0, 2, 156, 4, true),
    pointsRow(3, 3, 138, 12, true),
    pointsRow(2, 4, 141, 7, true),
  ],
  showLocalMoment: true,
  localBaseRows: [
    pointsRow(3, 4, 138, 12),
    pointsRow(4, 5, 102, 0),
    pointsRow(5, 6, 95, 15),
    pointsRow(6, 7, 71, 6),
  ],
  localRows: [
    pointsRow(2, 4, 141, 7, true),
    pointsRow(5, 5, 95, 15, true),
    pointsRow(4, 6, 102, 0, true),
    pointsRow(6, 7, 71, 6, true),
  ],
  momentSwitchMs: 4000,
  topGainRevealMs: 800,
  localGainRevealMs: 4800,
};
