// What a page asks for while the host is away never comes, be it a script, a typeface or a picture, and nobody asks for it again. But
// browsers note all loads, also those that got no answer or only half of it.

declare global {
  interface Window {
    /** When the document last lost a file, by its own clock. */
    lastLossMs?: number;
  }
}

/** The host may be gone for so long before its pages hear of it. */
const LATE_NEWS_MS = 1000;

/** For each document of a page. */
export function noteLosses(): void {
  const notes = new PerformanceObserver((news) => {
    for (const load of news.getEntries() as PerformanceResourceTiming[]) {
      if (isLost(load)) window.lastLossMs = load.responseEnd;
    }
  });
  notes.observe({ type: "resource", buffered: true });
}

function isLost({ name, responseStart, encodedBodySize, serverTiming }: PerformanceResourceTiming): boolean {
  // Others than the host never say when they have answered.
  if (!name.startsWith(location.origin)) return false;
  const wholeSize = serverTiming.find((note) => note.name === "bytes")?.duration ?? 0;
  return responseStart === 0 || encodedBodySize < wholeSize;
}

interface LossWatch {
  noteHostGone(): void;
  /** The host is back: whether any of the documents has lost a file meanwhile. */
  hasLostFiles(): boolean;
}

export function watchForLosses(documents: () => Window[]): LossWatch {
  let hasMetHost = false;
  let goneAt: number | undefined;
  return {
    noteHostGone() {
      goneAt ??= hasMetHost ? performance.now() : 0;
    },
    hasLostFiles() {
      const awayMs = goneAt === undefined ? 0 : performance.now() - goneAt + LATE_NEWS_MS;
      hasMetHost = true;
      goneAt = undefined;
      return documents().some(
        ({ performance, lastLossMs = Number.NEGATIVE_INFINITY }) => performance.now() - lastLossMs < awayMs,
      );
    },
  };
}
