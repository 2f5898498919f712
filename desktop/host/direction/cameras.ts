// Which camera shows it.

import type { CameraGroup } from "../../../contract/bridge";
import { isSameGroup, isTvGroup } from "./camera-groups";
import type { StoryKind } from "./stories";

/** What a picture is about: `pass` is a fight that is decided any moment, `chased` whoever defends his place until then. */
export type Subject = StoryKind | "pass" | "chased" | "fastLap" | "replay";

/** Shares of the air time, by name of group. */
type Mix = Readonly<Record<string, number>>;

export interface CameraChoice {
  subject: Subject;
  /** Those of the circuit. */
  cameras: readonly CameraGroup[];
  /** The operator's. Empty leaves it to the director. */
  mix: Mix;
  /** Seconds on air so far. */
  aired: Mix;
  /** On air now. */
  last: string | undefined;
  /** The next picture will probably last so long. */
  seconds: number;
  /** The simulator did not take it there a moment ago. */
  isRefused(group: string): boolean;
}

/** It need not change for that. */
export function suits(group: string, subject: Subject, mix: Mix): boolean {
  const names = Object.keys(mix);
  const isClose = subject === "start" || subject === "finish";
  return !isClose || names.length > 0 || isTvGroup(group);
}

/** The group that is furthest below its share of the air time so far. */
export function chooseCamera(choice: CameraChoice): string {
  const { cameras, aired, seconds } = choice;
  const known = wantedOf(choice).flatMap(([name, share]) => {
    const group = cameras.find(({ GroupName }) => isSameGroup(GroupName, name));
    return group ? [{ name: group.GroupName, share }] : [];
  });
  const trackside = cameras.filter(({ GroupName }) => isTvGroup(GroupName));
  const any = (trackside.length > 0 ? trackside : cameras).map(({ GroupName: name }) => ({ name, share: 1 }));
  const answering = (known.length > 0 ? known : any).filter(({ name }) => !choice.isRefused(name));
  const wanted = answering.length > 0 ? answering : any;
  const shares = wanted.reduce((sum, { share }) => sum + share, 0);
  const total = wanted.reduce((sum, { name }) => sum + (aired[name] ?? 0), seconds);
  const missing = ({ name, share }: (typeof wanted)[number]) => (share / shares) * total - (aired[name] ?? 0);
  return [...wanted].sort((one, other) => missing(other) - missing(one))[0]?.name ?? "";
}

function wantedOf({ mix }: CameraChoice): [name: string, share: number][] {
  return Object.entries(mix);
}
