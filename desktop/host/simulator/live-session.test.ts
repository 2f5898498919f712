import { expect, test } from "vitest";
import { SESSION_STATES, type Telemetry } from "../../../contract/telemetry";
import { createLiveSession, type SessionTurn } from "./live-session";

const PRACTICE = 0;
const RACE = 1;
const documentWith = (isSpectator: number) => `SessionInfo:
 Sessions:
 - SessionNum: ${PRACTICE}
   SessionType: Practice
 - SessionNum: ${RACE}
   SessionType: Race
DriverInfo:
 DriverCarIdx: 1
 Drivers:
 - CarIdx: 0
   CarClassID: 11
   IsSpectator: 0
 - CarIdx: 1
   CarClassID: 22
   IsSpectator: ${isSpectator}
`;

function frame(SessionNum: number, SessionTime: number, state: keyof typeof SESSION_STATES, event = 1) {
  const SessionState = SESSION_STATES[state];
  return { SessionNum, SessionTime, SessionState, SessionUniqueID: event } as Telemetry;
}

test.each<[string, Telemetry[], SessionTurn[]]>([
  ["a practice begins for the host that finds it", [frame(PRACTICE, 900, "racing")], ["next"]],
  ["so does a race on its grid", [frame(RACE, 30, "getincar")], ["next"]],
  ["a host started again in the race goes on with it", [frame(RACE, 900, "racing")], ["same"]],
  [
    "each session begins once, however its clock stands",
    [frame(PRACTICE, 900, "racing"), frame(PRACTICE, 901, "racing"), frame(RACE, 1, "getincar")],
    ["next", "same", "next"],
  ],
  [
    "a session restarted, another event loaded",
    [frame(RACE, 900, "racing"), frame(RACE, 2, "getincar"), frame(RACE, 3, "getincar", 2)],
    ["same", "restarted", "restarted"],
  ],
  [
    "looking back at the race does not end it",
    [
      frame(RACE, 900, "racing"),
      { ...frame(RACE, 300, "racing"), ReplayFrameNumEnd: 36_000 },
      { ...frame(PRACTICE, 800, "racing"), ReplayFrameNumEnd: 90_000 },
      frame(RACE, 960, "racing"),
    ],
    ["same", "replayed", "replayed", "same"],
  ],
])("%s", (_, frames, turns) => {
  const session = createLiveSession();
  const sessionText = documentWith(0);
  expect(frames.map((telemetry) => session.take({ telemetry, sessionText }))).toEqual(turns);
});

test("whoever only watches has no class to limit a region to", () => {
  const session = createLiveSession();
  const telemetry = frame(PRACTICE, 1, "racing");
  session.take({ telemetry, sessionText: documentWith(0) });
  expect(session.playerClassId).toBe(22);
  session.take({ telemetry, sessionText: documentWith(1) });
  expect(session.playerClassId).toBeUndefined();
});
