// Keeps the season's books while the host sees races finish, and says what its graphics show.

import type { Configuration } from "../../../contract/configuration";
import type { LivePositions } from "../../../contract/positions";
import type { Region, RegionItem } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { dynamicField } from "../../../public/js/common/session-document";
import type { Feed } from "../feed/feed";
import type { Content } from "../regions/regions";
import type { Schedule } from "../regions/schedule";
import type { Follower } from "../replay/race-file";
import { logoOf } from "../server/logos";
import { createBestLapTyres } from "./best-lap-tyres";
import {
  type Championship,
  championshipOf,
  classesToday,
  classShown,
  type NoTable,
  raceToday,
  type SeasonMoment,
} from "./championship";
import { type Entrant, entrantsOf } from "./entrants";
import { withKnownDrivers } from "./known-drivers";
import { createLivePointsCard } from "./live-points-card";
import { podiumCeremony } from "./podium";
import { isHeat, officialClasses } from "./race-result";
import { raceResults } from "./results-table";
import type { Season } from "./season";
import type { SeasonBooks } from "./season-books";
import { pointsByRound, standingsTable } from "./tables";

export interface SeasonDeskParts {
  feed: Feed;
  schedule: Schedule;
  books: SeasonBooks;
  dataFolder: string;
  config(): Configuration;
  session(): SessionInfoRecord;
  live(): LivePositions;
  /** The class that a region is limited to, if it is. */
  classOf(region: Region): number | undefined;
}

export interface SeasonDesk extends Follower {
  /** For every frame, also those from before the host's start. */
  watch(record: SessionInfoRecord): void;
  /** For every live frame, after that. */
  follow(): void;
}

/** The simulator's documents may name the league or the series. */
const SERIES_NAMES = ["LeagueName", "SeriesName"];
/** Viewers who see one class in the tower expect the same of the full-screen tables. */
const TOWER = "left";

export function createSeasonDesk(parts: SeasonDeskParts): SeasonDesk {
  const { feed, schedule, books, config, session, live, classOf } = parts;
  const tyres = createBestLapTyres();
  let camera: Entrant | undefined;
  let entered: SessionInfoRecord | undefined;
  /** Long to work out, and asked for every second. */
  let known: { record: SessionInfoRecord; season?: Season; completed?: Season } | undefined;
  /** The session that runs, and when it began: a race with the green flag. */
  let running = { sessionNum: -1, since: 0, last: 0 };
  const livePointsCard = createLivePointsCard({ feed, schedule, config, live, momentOf });

  function momentOf(carClassId: number | undefined): SeasonMoment {
    const record = session();
    return { session: record, live: live(), camera, carClassId, season: seasonOf(record) };
  }

  /** The tables of all classes, one after the other. Where a region shows the player's class alone, so do they. */
  function forEachClass(region: Region, contentOf: (moment: SeasonMoment) => Content): Content {
    const only = classOf(region);
    const classes = only === undefined ? classesToday(session()) : [only];
    const contents = classes.map((carClassId) => contentOf(momentOf(carClassId)));
    const [first, ...next] = contents.flatMap((content) =>
      content !== "notYet" && "ready" in content ? [content.ready] : [],
    );
    return first ? { ready: first, next } : (contents[0] ?? "notYet");
  }

  function seasonOf(record: SessionInfoRecord): Season | undefined {
    const season = books.seasonOf(record);
    if (known?.record !== record || known.season !== season) {
      const entrants = [...entrantsOf(record).values()];
      known = { record, season, completed: season && withKnownDrivers(season, entrants) };
    }
    return known.completed;
  }

  function enterResult(): void {
    const record = session();
    const { mode, isCheckered, sessionNum } = live().meta;
    if (mode !== "RACE" || !isCheckered || record === entered) return;
    entered = record;
    const classes = officialClasses(record, sessionNum);
    if (classes.length === 0 || isHeat(record, sessionNum)) return;
    books.enter(record, { ...raceToday(books.seasonOf(record), record, sessionNum), classes });
  }

  /** The series' name and logo, and the class where there are several. */
  function headline(moment: SeasonMoment) {
    return {
      seriesName: [nameOfSeries(moment), classShown(moment).className].filter(Boolean).join(" · "),
      logo: logoOf(moment.session.WeekendInfo, parts.dataFolder),
    };
  }

  function nameOfSeries({ session, season }: SeasonMoment): string {
    const given = SERIES_NAMES.map((key) => dynamicField(session.WeekendInfo, key)).find(Boolean);
    return String(given ?? season?.name ?? "");
  }

  function tableOf(
    section: "championship" | "pointsbyround",
    contentOf: (table: Championship, moment: SeasonMoment) => object,
  ): Content {
    return forEachClass(TOWER, (moment) => {
      const table = championshipOf(moment, config()[section]);
      return isRefused(table) ? table : { ready: { ...headline(moment), ...contentOf(table, moment) } };
    });
  }

  const provide = (item: RegionItem, contentOf: () => Content) =>
    schedule.provide(item, ({ byHand }) => {
      if (live().positions.length > 0) return contentOf();
      return byHand ? { refused: "show.nothingToShow" } : "notYet";
    });
  provide("championship", () =>
    tableOf("championship", (table) => standingsTable(table, config().championship)),
  );
  provide("pointsbyround", () =>
    tableOf("pointsbyround", (table, moment) => pointsByRound(table, config().pointsbyround, moment.session)),
  );
  provide("raceresults", () =>
    forEachClass(TOWER, (moment) => {
      const content = raceResults(moment, tyres, config().raceresults.showDuration * 1000);
      if (content === "notYet" || "refused" in content) return content;
      return { ready: { ...headline(moment), ...content.ready } };
    }),
  );
  schedule.provide("podium", ({ byHand, hasPages }) => {
    if (byHand && !hasPages) return { refused: "show.noPage" };
    if (live().positions.length === 0) return byHand ? { refused: "show.nothingToShow" } : "notYet";
    const moment = momentOf(classOf(TOWER));
    const ceremony = podiumCeremony(moment, { byHand, today: new Date() });
    if (ceremony === "notYet" || "refused" in ceremony) return ceremony;
    const seriesLogo = logoOf(moment.session.WeekendInfo, parts.dataFolder);
    return { ready: { ...ceremony.ready, seriesName: nameOfSeries(moment), seriesLogo } };
  });
  provide("livepoints", () => forEachClass("bottom", livePointsCard.contentOf));

  return {
    watch(record) {
      const { positions, meta } = live();
      const { sessionNum, sessionTime, camCarIdx, preStart } = meta;
      const isAnother = sessionNum !== running.sessionNum || sessionTime < running.last - 1;
      // Each event counts its sessions upwards: this one was started again, or belongs to another event.
      const isAnew = isAnother && sessionNum <= running.sessionNum;
      if (isAnew) {
        tyres.forget();
        camera = undefined;
      }
      if (isAnother || preStart) running = { sessionNum, since: sessionTime, last: sessionTime };
      running.last = sessionTime;
      if (positions.length > 0) camera = entrantsOf(record).get(camCarIdx) ?? camera;
      tyres.follow(live());
    },
    follow() {
      enterResult();
      livePointsCard.follow(running.since);
    },
    standing: () => ({ camera, running, bestLaps: tyres.standing() }),
    goOnFrom(standing) {
      const then = standing as { camera: typeof camera; running: typeof running; bestLaps: unknown };
      ({ camera, running } = then);
      tyres.goOnFrom(then.bestLaps);
    },
  };
}

function isRefused(table: Championship | NoTable): table is NoTable {
  return "refused" in table;
}
