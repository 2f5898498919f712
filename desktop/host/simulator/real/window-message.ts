// The simulator takes its commands as a message to all windows: two numbers that hold up to four smaller ones.

import { codedCarNumber } from "../car-number";
import type { SimulatorCommand } from "../simulator";

export interface WindowMessage {
  /** The command and its first value. */
  first: number;
  /** One large value, or two small ones. */
  second: number;
}

const COMMANDS = Object.freeze({
  cameraOnPosition: 0,
  cameraOnCarNumber: 1,
  replaySpeed: 3,
  replayToFrame: 4,
  replaySearch: 5,
  replayToSessionTime: 12,
});
/** In place of a position: whoever leads, also after the lead has changed. */
const LEADER = -2;
const FROM_THE_BEGINNING = 0;
const TO_THE_END = 1;
/** The simulator chooses among the group's cameras. */
const ANY_CAMERA = 0;

export function windowMessages(command: SimulatorCommand): WindowMessage[] {
  switch (command.kind) {
    case "camera": {
      const { carNumber, group } = command;
      const where = pair(group, ANY_CAMERA);
      if (carNumber === "leader") return [{ first: pair(COMMANDS.cameraOnPosition, LEADER), second: where }];
      return [{ first: pair(COMMANDS.cameraOnCarNumber, codedCarNumber(carNumber)), second: where }];
    }
    case "replaySpeed":
      return [speedMessage(command.speed, command.slowMotion)];
    case "replayToSessionTime":
      return [
        {
          first: pair(COMMANDS.replayToSessionTime, command.sessionNum),
          second: Math.round(command.sessionTimeMs),
        },
      ];
    case "replayToFrame":
      return [
        { first: pair(COMMANDS.replayToFrame, FROM_THE_BEGINNING), second: Math.round(command.frameNum) },
      ];
    case "replayToEnd":
      // A paused replay would stay paused at its end, and fall behind the race.
      return [{ first: pair(COMMANDS.replaySearch, TO_THE_END), second: 0 }, speedMessage(1, false)];
  }
}

function speedMessage(speed: number, slowMotion: boolean): WindowMessage {
  return { first: pair(COMMANDS.replaySpeed, speed), second: pair(slowMotion ? 1 : 0, 0) };
}

function pair(low: number, high: number): number {
  return ((low & 0xffff) | ((high & 0xffff) << 16)) >>> 0;
}
