// One set of names that are hard on every graphic: long, double, short, alike, and in letters that typefaces forget.

import type { Simulator } from "../desktop/host/simulator/simulator";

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
