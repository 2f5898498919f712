// What a host and the program that watches it say to each other.

/** Handed over at the host's start, in the environment under this name. */
export const WATCHED = "TARVEL_WATCHED";

export interface WatchedStart {
  /** Of the control panel, which goes on with its address when the host comes back. */
  panelToken: string;
  /** After a fault, nothing may open over the game that was not there before. */
  opensPanel: boolean;
}

/** The host saves what it has to, and ends. It does the same when its watcher is gone. */
export const END = "end";

/** While it is up, the host gives a sign of life this often. */
export const BEAT_MS = 5_000;

export type FromWatchedHost =
  | { isReady: true }
  | { isAlive: true }
  | { isPanelOpen: boolean }
  /** However that goes, it is wanted gone: what can't be saved any more is no fault to start again for. */
  | { isQuitting: true };

/** Nothing for a host that runs by itself. Programs that it starts in turn don't hear of it. */
export function readWatchedStart(): WatchedStart | undefined {
  const text = process.env[WATCHED];
  delete process.env[WATCHED];
  return text === undefined ? undefined : JSON.parse(text);
}

export function tellWatcher(message: FromWatchedHost): void {
  if (process.connected) process.send?.(message);
}
