// The simulator's camera groups, by name: their numbers differ from one circuit to the next.

import type { CameraGroup } from "../../../contract/bridge";
import type { SessionInfoRecord } from "../../../contract/session-info";

export function cameraGroupsOf({ CameraInfo }: SessionInfoRecord): CameraGroup[] {
  return (CameraInfo?.Groups ?? []).map(({ GroupNum = 0, GroupName = "" }) => ({ GroupNum, GroupName }));
}

export function isSameGroup(one: string, other: string): boolean {
  return compact(one) === compact(other);
}

export function isTvGroup(groupName: string): boolean {
  return compact(groupName).startsWith("tv");
}

function compact(groupName: string): string {
  return groupName.replace(/\s/g, "").toLowerCase();
}
