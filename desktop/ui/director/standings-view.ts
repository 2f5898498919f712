// The running order beside the map: who leads each class, who fights, and who is on the picture.

import type { DirectorDriver, DirectorSnapshot } from "../../../contract/director";
import { setText } from "../../../public/js/common/write";
import { surnameOf } from "../../../public/js/driver-format-core";
import { truncatedClock, truncatedFixed } from "../../../public/js/time-format";
import { element } from "../dom";
import { hlCount } from "../highlights/texts";
import { i18n, t } from "../i18n";
import { i18nElement } from "../page";
import { classesOf, hexColor, isRace, sessionText, timeClasses, weatherText } from "./console-core";
import type { View } from "./console-state";
import { createRowKeeper, type Row } from "./rows";

const COLUMNS = ["position", "number", "driver", "license", "rating", "gap", "interval", "last", "best"];
const FIGHT_S = 1;

export function createStandings(selectCar: (carIdx: number) => void): View {
  const count = element("span", { className: "hint" });
  const session = element("span", { className: "dc-session" });
  const weather = element("p", { className: "hint" });
  const waiting = i18nElement("p", { className: "dc-note" }, "director.standings.waiting");
  const body = element("tbody");
  const keepRows = createRowKeeper(body);
  let drawn = "";

  body.addEventListener("click", ({ target }) => {
    const row = (target as Element).closest<HTMLElement>("[data-driver]");
    if (row) selectCar(Number(row.dataset["driver"]));
  });
  const panel = element("section", { className: "dc-panel dc-standings" }, [
    element("header", { className: "dc-panel-head" }, [
      i18nElement("h3", {}, "director.standings.title"),
      count,
      session,
    ]),
    element(
      "div",
      {
        className: "dc-scroll",
        // Nothing in it takes the focus, and the arrow keys must reach its end.
        attributes: { tabindex: 0, role: "group" },
        dataset: { i18nAttr: "aria-label:director.standings.title" },
      },
      [
        element("table", {}, [element("thead", {}, element("tr", {}, COLUMNS.map(columnHead))), body]),
        waiting,
      ],
    ),
    weather,
  ]);

  return {
    element: panel,
    draw(state) {
      const { snapshot, carIdx } = state;
      const { drivers, monitor, replay } = snapshot;
      setText(count, hlCount("director.standings.drivers", drivers.length));
      if (setText(session, monitor.sessionType ? sessionText(snapshot, t) : "")) {
        session.title = session.textContent;
      }
      setText(weather, weatherText(monitor, t));
      waiting.hidden = drivers.length > 0;
      // Gaps that run on with every frame can't be read.
      const second = Math.floor(monitor.sessionTime);
      const shown = [second, carIdx, replay.camCarIdx, replay.onAir, drivers.length, i18n.locale()].join();
      if (shown === drawn) return;
      drawn = shown;
      keepRows(rowsOf(snapshot, carIdx));
    },
  };
}

function columnHead(name: string): HTMLElement {
  const head = i18nElement("th", { className: `dc-${name}` }, `director.standings.${name}`);
  if (name === "gap") head.dataset["i18nAttr"] = "title:director.standings.gapTitle";
  return head;
}

function rowsOf(snapshot: DirectorSnapshot, selected: number | null): Row[] {
  return [...classesOf(snapshot.drivers)].flatMap(([carClassId, drivers]) => {
    const best = Math.min(...drivers.map(({ bestLapTime }) => bestLapTime ?? Number.POSITIVE_INFINITY));
    return [
      classRow(carClassId, drivers),
      ...drivers.map((driver, place) =>
        driverRow(driver, {
          isRace: isRace(snapshot),
          isFirst: place === 0,
          isFighting: isRace(snapshot) && isFight(drivers[place - 1], driver),
          isSelected: driver.carIdx === selected,
          isOnAir: driver.carIdx === snapshot.replay.camCarIdx,
          best,
        }),
      ),
    ];
  });
}

function isFight(ahead: DirectorDriver | undefined, { interval, ...behind }: DirectorDriver): boolean {
  const isRacing = (car: Omit<DirectorDriver, "interval">) => !car.isInPit && !car.isOut && !car.isFinished;
  return (
    ahead !== undefined &&
    interval !== undefined &&
    interval <= FIGHT_S &&
    isRacing(ahead) &&
    isRacing(behind)
  );
}

function classRow(carClassId: number, drivers: readonly DirectorDriver[]): Row {
  const { carClassName, carName, carClassColor } = drivers[0]!;
  const ratings = drivers.map(({ iRating }) => iRating).filter((rating) => rating > 0);
  const average = ratings.reduce((sum, rating) => sum + rating, 0) / ratings.length;
  const shown = {
    name: carClassName || carName || t("director.map.class"),
    rating:
      average > 0
        ? t("director.standings.averageRating", { rating: i18n.formatNumber(Math.round(average)) })
        : "",
    color: hexColor(carClassColor),
  };
  return {
    key: `class ${carClassId}`,
    shows: shown,
    build() {
      const name = element("th", { attributes: { colspan: COLUMNS.length, scope: "rowgroup" } }, [
        element("span", { text: shown.name }),
        element("span", { className: "hint", text: shown.rating }),
      ]);
      const row = element("tr", { className: "dc-class" }, name);
      row.style.setProperty("--class", shown.color);
      return row;
    },
  };
}

interface Marks {
  isRace: boolean;
  /** Of the class. */
  isFirst: boolean;
  isFighting: boolean;
  isSelected: boolean;
  isOnAir: boolean;
  /** The best lap of the class. */
  best: number;
}

function driverRow(driver: DirectorDriver, marks: Marks): Row {
  const texts = cellTexts(driver, marks);
  const classes: Partial<Record<Column, string>> = timeClasses(driver, marks.best);
  const states = rowStates(driver, marks);
  const pill = marks.isOnAir ? "onAir" : driver.isInPit ? "pit" : driver.isOffTrack ? "offTrack" : undefined;
  return {
    key: driver.carIdx,
    shows: [texts, classes, states, pill, driver.licenseColor, i18n.locale()],
    build() {
      const cells = Object.entries(texts).map(([column, text]) =>
        element("td", { className: `dc-${column} ${classes[column as Column] ?? ""}`, text }),
      );
      const [, , driverCell, licenseCell, , , intervalCell] = cells;
      driverCell!.replaceChildren(
        element("span", { title: driver.name }, [
          ...nameParts(driver.name),
          pill &&
            element("b", { className: `dc-pill dc-pill--${pill}`, text: t(`director.standings.${pill}`) }),
        ]),
      );
      licenseCell!.style.setProperty("--license", hexColor(driver.licenseColor));
      if (marks.isFighting) intervalCell!.title = t("director.standings.fight");
      return element("tr", { className: states.join(" "), dataset: { driver: driver.carIdx } }, cells);
    },
  };
}

type Column = keyof ReturnType<typeof cellTexts>;

/** In the order of the columns. */
function cellTexts(driver: DirectorDriver, { isRace: isOfRace, isFirst }: Marks) {
  const { iRating } = driver;
  const gapOutsideRace = isFirst ? "" : aheadText(driver.gap, 3);
  return {
    position: driver.classPosition || driver.position || "–",
    number: driver.carNumber,
    driver: driver.name,
    license: driver.license,
    rating:
      iRating > 0
        ? `${i18n.formatNumber(iRating / 1000, { maximumFractionDigits: 1, minimumFractionDigits: 1 })}k`
        : "",
    gap: isOfRace ? raceGapText(driver, isFirst) : gapOutsideRace,
    interval:
      isFirst || isOutOfRace(driver, isOfRace) ? "" : truncatedFixed(driver.interval, isOfRace ? 2 : 3),
    last: truncatedClock(driver.lastLapTime),
    best: truncatedClock(driver.bestLapTime),
  };
}

/** Outside races a car that left may come back. */
const isOutOfRace = ({ isOut }: DirectorDriver, isOfRace: boolean): boolean => isOfRace && isOut;

function rowStates(driver: DirectorDriver, marks: Marks): string[] {
  const states = {
    selected: marks.isSelected,
    fight: marks.isFighting,
    "off-track": driver.isOffTrack,
    out: isOutOfRace(driver, marks.isRace),
  };
  return Object.entries(states).flatMap(([state, applies]) => (applies ? [state] : []));
}

/** Where a name has no room, the first name gives way. */
function nameParts(name: string): HTMLElement[] {
  const surname = surnameOf(name);
  const first = name.endsWith(surname) ? name.slice(0, -surname.length).trim() : "";
  return [
    element("span", { className: "dc-first-name", text: first }),
    element("span", { text: first ? surname : name }),
  ];
}

function raceGapText({ gap, lapsBehind, isFinished, isOut }: DirectorDriver, isLeader: boolean): string {
  if (isFinished) return t("director.standings.finished");
  if (isOut) return t("director.standings.out");
  if (isLeader) return t("director.standings.leader");
  if (lapsBehind > 0) return t("director.standings.laps", { count: lapsBehind });
  return aheadText(gap, 1);
}

const aheadText = (gap: number | undefined, digits: number): string =>
  gap === undefined ? "" : `+${truncatedFixed(gap, digits)}`;
