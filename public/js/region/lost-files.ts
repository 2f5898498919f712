// What a page asks for while the host is away never comes, be it a script, a typeface or a picture, and nobody asks for it again. But
// browsers note all loads, also those that got no answer or only half of it.

/** The host may be gone for so long before its pages hear of it. */
const LATE_NEWS_MS = 1000;

export interface LossWatch {
  noteHostGone(): void;
  /** The host is back: whether any of the documents has lost a file meanwhile. */
  hasLostFiles(): boolean;
}

export function watchForLosses(documents: () => Window[]): LossWatch {
  /** By the clock of each document. */
  let goneSince: Map<Window, number> | undefined;
  let hasBeenThere = false;
  return {
    noteHostGone() {
      const sinceIn = ({ performance }: Window) => (hasBeenThere ? performance.now() - LATE_NEWS_MS : 0);
      goneSince ??= new Map(documents().map((each) => [each, sinceIn(each)]));
    },
    hasLostFiles() {
      const since = goneSince;
      goneSince = undefined;
      hasBeenThere = true;
      return since !== undefined && documents().some((each) => hasLostFile(each, since.get(each) ?? 0));
    },
  };
}

function hasLostFile({ performance, location }: Window, sinceMs: number): boolean {
  const loads = performance.getEntriesByType("resource") as PerformanceResourceTiming[];
  return loads.some(({ name, responseStart, responseEnd, encodedBodySize, serverTiming }) => {
    // Others than the host never say when they have answered.
    if (responseEnd < sinceMs || !name.startsWith(location.origin)) return false;
    const wholeSize = serverTiming.find((note) => note.name === "bytes")?.duration ?? 0;
    return responseStart === 0 || encodedBodySize < wholeSize;
  });
}
