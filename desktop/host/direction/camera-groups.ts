// The simulator's camera groups, by name: their numbers differ from one circuit to the next.

import type { CameraGroup } from "../../../contract/director";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { cameraKey } from "../../camera-names";

export function cameraGroupsOf({ CameraInfo }: SessionInfoRecord): CameraGroup[] {
  return (CameraInfo?.Groups ?? []).map(({ GroupNum = 0, GroupName = "" }) => ({ GroupNum, GroupName }));
}

export function isSameGroup(one: string, other: string): boolean {
  return cameraKey(one) === cameraKey(other);
}

export function isTvGroup(groupName: string): boolean {
  return cameraKey(groupName).startsWith("tv");
}
