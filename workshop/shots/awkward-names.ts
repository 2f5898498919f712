// One set of names that are hard on every graphic: long, double, short, alike, and in letters that typefaces forget.

import type { Simulator } from "../../desktop/host/simulator/simulator";
import { splitDriverName } from "../../public/js/driver-format-core";

/** By the drivers of the simulated weekend who give them up. They are the fastest of both classes, and so the most seen. */
const AWKWARD: Readonly<Record<string, string>> = {
  "Aino Lehtovaara": "Wu O",
  "Joost van der Meulen": "Nguyễn Thị Phượng",
  "Kenji Morikawa": "Konstantinos Papadimitropoulos-Åkerhielm",
  "Rafael Monteverde": "Yiğit Işıkçıoğlu",
  "Inês Carvalhal": "Ilse Vorandt",
  "Ngozi Adebanjo": "Tomas Vorandt",
  "Callum Strathearn": "Łukasz Gżegżółka-Wróblewski",
  "Léa Fontvieille": "Maximilian-Alexander von und zu Hohenberg Jr.",
  "Matteo Brancaleone": "王小明",
  "Hannah Eichenlaub": "Siobhán Ní Dhomhnaill-Fitzgerald",
  "Thabo Mokgathi": "Bartholomäus Featherstonehaugh",
  "Siobhán O'Dunnigan": "Li Li",
};

const COUNTRIES = [
  "Finland",
  "Vietnam",
  "Greece",
  "Türkiye",
  "Portugal",
  "United Kingdom",
  "Poland",
  "Germany",
];
const COLORS = ["#0A6CFF", "#FF7A00", "#F4F6FB", "#14B86A", "#C8102E"];

/** The same people as cards know them. */
export const AWKWARD_DRIVERS = Object.values(AWKWARD).map((name, at) => {
  const { first, last } = splitDriverName(name);
  const primary = COLORS[at % COLORS.length]!;
  return {
    carIdx: at + 1,
    name,
    firstName: first,
    lastName: last,
    carNumber: ["7", "07", "199"][at % 3]!,
    flairName: COUNTRIES[at % COUNTRIES.length]!,
    colors: { primary, secondary: "#FFFFFF", tertiary: null },
  };
});

export function withAwkwardNames(simulator: Simulator): Simulator {
  const rename = (text: string) =>
    Object.entries(AWKWARD).reduce((before, [name, awkward]) => before.replaceAll(name, awkward), text);
  const renamed = <Value>(value: Value): Value => JSON.parse(rename(JSON.stringify(value)));
  const { record, frames } = simulator.sessionSoFar!();
  return {
    get connected() {
      return simulator.connected;
    },
    start({ onFrame, onConnection }) {
      simulator.start({
        onConnection,
        onFrame(frame) {
          const { sessionText } = frame;
          onFrame(sessionText === undefined ? frame : { ...frame, sessionText: rename(sessionText) });
        },
      });
    },
    stop: () => simulator.stop(),
    send: (command) => simulator.send(command),
    sessionSoFar: () => ({ record: renamed(record), frames }),
    seasonBefore: () => renamed(simulator.seasonBefore!()),
  };
}
