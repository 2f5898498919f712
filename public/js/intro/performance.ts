// How smoothly each stretch of the film ran. On the PC that also runs the simulator, nothing else can be measured.

type PerformanceContext = {
  source: string;
  trackId: number;
  /** Of the drawing surface. */
  width: number;
  height: number;
  pixelRatio: number;
  preparationMs: number;
};

export type PhaseReport = PerformanceContext & {
  phase: string;
  frames: number;
  intervals: number;
  frameMsMean: number;
  frameMsP95: number;
  frameMsMax: number;
  cpuMsMean: number;
  cpuMsP95: number;
  cpuMsMax: number;
  /** Frames that came so many milliseconds after the one before. */
  over34: number;
  over50: number;
  over100: number;
  /** Where in the film the longest wait ended. */
  maxFrameAtMs: number;
  maxDrawCalls: number;
};

interface Histogram {
  step: number;
  /** The last one takes everything above. */
  bins: Uint32Array;
  count: number;
  total: number;
  max: number;
}

interface Phase {
  phase: string;
  frames: number;
  frame: Histogram;
  cpu: Histogram;
  over34: number;
  over50: number;
  over100: number;
  maxFrameAtMs: number;
  maxDrawCalls: number;
}

export class IntroPerformance {
  private previous: number | null = null;
  private current: Phase | null = null;
  private finished = false;

  constructor(
    private readonly context: PerformanceContext,
    private readonly onReport: (report: PhaseReport) => void,
  ) {}

  sample(phase: string, frameStart: number, cpuMs: number, elapsedMs: number, drawCalls: number): void {
    if (this.finished || !Number.isFinite(frameStart) || !(cpuMs >= 0 && Number.isFinite(cpuMs))) return;
    if (this.current?.phase !== phase) {
      this.flush();
      this.current = newPhase(phase);
    }
    const current = this.current!;
    // It reaches back into the phase before: a slow change between two is somebody's long frame, too.
    const interval = this.previous === null ? 0 : frameStart - this.previous;
    this.previous = frameStart;
    if (interval > 0) {
      if (interval > current.frame.max) current.maxFrameAtMs = rounded(elapsedMs);
      add(current.frame, interval);
      if (interval > 34) current.over34++;
      if (interval > 50) current.over50++;
      if (interval > 100) current.over100++;
    }
    add(current.cpu, cpuMs);
    current.frames++;
    current.maxDrawCalls = Math.max(current.maxDrawCalls, Number(drawCalls) || 0);
  }

  /** After a jump in the film, which is no long frame. */
  resetClock(): void {
    this.previous = null;
  }

  flush(): void {
    const phase = this.current;
    this.current = null;
    if (!phase?.frames) return;
    const [frame, cpu] = [summarize(phase.frame), summarize(phase.cpu)];
    this.onReport({
      ...this.context,
      phase: phase.phase,
      frames: phase.frames,
      intervals: frame.count,
      frameMsMean: frame.mean,
      frameMsP95: frame.p95,
      frameMsMax: frame.max,
      cpuMsMean: cpu.mean,
      cpuMsP95: cpu.p95,
      cpuMsMax: cpu.max,
      over34: phase.over34,
      over50: phase.over50,
      over100: phase.over100,
      maxFrameAtMs: phase.maxFrameAtMs,
      maxDrawCalls: phase.maxDrawCalls,
    });
  }

  finish(): void {
    if (this.finished) return;
    this.flush();
    this.finished = true;
    this.previous = null;
  }
}

function newPhase(phase: string): Phase {
  return {
    phase,
    frames: 0,
    frame: distribution(0.5, 2001),
    cpu: distribution(0.1, 1001),
    over34: 0,
    over50: 0,
    over100: 0,
    maxFrameAtMs: 0,
    maxDrawCalls: 0,
  };
}

function distribution(step: number, count: number): Histogram {
  return { step, bins: new Uint32Array(count), count: 0, total: 0, max: 0 };
}

function add(histogram: Histogram, value: number): void {
  const bin = Math.min(histogram.bins.length - 1, Math.floor(value / histogram.step));
  histogram.bins[bin]!++;
  histogram.count++;
  histogram.total += value;
  histogram.max = Math.max(histogram.max, value);
}

function summarize({ step, bins, count, total, max }: Histogram) {
  const target = Math.ceil(0.95 * count);
  let seen = 0;
  const at = count === 0 ? 0 : bins.findIndex((bin) => (seen += bin) >= target);
  const p95 = at === bins.length - 1 ? max : Math.min(max, at * step);
  return { count, mean: rounded(count && total / count), p95: rounded(p95), max: rounded(max) };
}

function rounded(value: number): number {
  return Math.round(value * 100) / 100;
}
