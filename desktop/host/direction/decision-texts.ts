// What the panel lists of the automatic director: whom he has put on air, and why.

import type { PanelText } from "../../../contract/panel-text";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { surnameOf } from "../../../public/js/driver-format-core";
import { driversOf } from "../drivers";
import type { Decision } from "./decision";

export function textOf(decision: Decision, session: SessionInfoRecord): PanelText {
  if (decision.kind === "live") {
    const shot = decision.shot ? textOf(decision.shot, session) : "";
    return { code: `director.history.${decision.isCutShort ? "cutShort" : "back"}`, params: { shot } };
  }
  // In a team's car somebody else may sit by now.
  const { carIdx, name } = decision.kind === "shot" ? { ...decision, name: "" } : decision.moment.cars[0]!;
  const driver = name ? surnameOf(name) : (driversOf(session).get(carIdx)?.surname ?? "");
  const code = `director.history.${decision.kind === "shot" ? decision.reason : `replay.${decision.reason}`}`;
  return { code, params: { driver, camera: decision.group } };
}
