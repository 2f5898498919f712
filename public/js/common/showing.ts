// One timed showing: a card comes, stands and leaves. Its picture is drawn for a moment of its own time, so that the live
// race, a replay at any speed or backwards, and a page that opens in the middle all show the same. Three may want the card
// at once: the operator comes first, then a replay, then the live race, whose showing runs on unseen meanwhile.

import {
  boundedPlaybackElapsedMs,
  DEFAULT_PRESENTATION_CAP_MS,
  type MaybeClock,
  normalizePlaybackClock,
} from "../playback-clock";

export interface Moment<Content> {
  content: Content;
  /** Since the card began to come. */
  elapsedMs: number;
  /** Since it began to leave; null while it stays. */
  leavingMs: number | null;
}

export interface DrawnMoment<Content> extends Moment<Content> {
  /** Since the content came, for clocks on the card that run on until the next one. */
  sinceNewsMs: number;
  /** Of the showing's time against the wall clock; 0 while it stands still. */
  speed: number;
}

export interface ShowingParts<Content> {
  /** Until nothing in the picture moves any more. */
  enterMs: number;
  /** What moves again before it leaves, each from and until a moment of the showing. */
  movesAgain?: readonly (readonly [fromMs: number, untilMs: number])[];
  leaveMs: number;
  /** Null for no card. Called for every picture while something moves, and again when it comes to rest. */
  draw(moment: DrawnMoment<Content> | null): void;
  /** The card has come on screen, or has gone. */
  onChange?(isOnScreen: boolean): void;
  /** Something on the card moves though it has come, such as a running clock. */
  isMoving?(content: Content): boolean;
  /** Two replayed frames show the same showing when this is equal. */
  identityOf?(content: Content): unknown;
}

export interface Showing<Content> {
  /** Takes over from whatever the live race, or the operator, has on air. */
  show(content: Content, times: { forMs: number; elapsedMs?: number; byHand?: boolean }): void;
  /** The same showing with other data. */
  update(content: Content): void;
  leave(): void;
  /** Off at once: nobody is to see it leave. */
  end(): void;
  /** What a replayed frame shows; null for nothing. Rules the card until `endReplay`. */
  replay(moment: Moment<Content> | null, clock: MaybeClock): void;
  endReplay(): void;
  /** Another graphic has the region: live time stands still until it is back. */
  hold(isHeld: boolean): void;
  readonly isHeld: boolean;
  /** On screen now. */
  readonly moment: DrawnMoment<Content> | null;
  /** Who has the card: the live race, the operator or a replay. */
  readonly source: "natural" | "preview" | "playback" | "none";
}

/** A showing on its way. Its time is that of one moment, and what has passed since then. */
interface Run<Content> {
  content: Content;
  elapsedMs: number;
  /** When that was, by the page's clock. */
  atMs: number;
  /** Of the showing's own time; endless when only a later frame can tell. */
  leavesAtMs: number;
  /** Of the showing's own time: when its content came. */
  newsAtMs: number;
  /** Only in a replay, which must not run on for long when no frame confirms it. */
  clock?: MaybeClock;
  confirmedAtMs: number;
}

/** A card that another graphic has covered comes back only if it can still be read. */
const WORTH_RETURNING_MS = 1000;
/** A replayed frame that is further off than this shows another moment; a smaller error is made good bit by bit. */
const LONGEST_DRIFT_MS = 500;
const CORRECTION = 0.2;

export function createShowing<Content>(parts: ShowingParts<Content>): Showing<Content> {
  const identityOf = parts.identityOf ?? ((content: Content) => content);
  let byHand: Run<Content> | null = null;
  let live: Run<Content> | null = null;
  let replayed: Run<Content> | null = null;
  let isReplaying = false;
  let heldSince: number | null = null;
  let isOnScreen = false;
  let picture = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const shown = () => byHand ?? (isReplaying ? replayed : live);

  function momentOf(run: Run<Content>, nowMs: number): DrawnMoment<Content> {
    const elapsedMs = run.elapsedMs + passedMs(run, nowMs);
    const leavingMs = elapsedMs >= run.leavesAtMs ? elapsedMs - run.leavesAtMs : null;
    const { content, newsAtMs } = run;
    return { content, elapsedMs, leavingMs, sinceNewsMs: elapsedMs - newsAtMs, speed: speedOf(run, nowMs) };
  }

  function passedMs({ clock, atMs, confirmedAtMs }: Run<Content>, nowMs: number): number {
    if (clock === undefined) return Math.max(0, (heldSince ?? nowMs) - atMs);
    const longestMs = confirmedAtMs + DEFAULT_PRESENTATION_CAP_MS - atMs;
    return boundedPlaybackElapsedMs(clock, Math.min(nowMs - atMs, longestMs));
  }

  function speedOf({ clock, confirmedAtMs }: Run<Content>, nowMs: number): number {
    if (clock === undefined) return heldSince === null ? 1 : 0;
    return nowMs < confirmedAtMs + DEFAULT_PRESENTATION_CAP_MS ? normalizePlaybackClock(clock).speed : 0;
  }

  function isOver(run: Run<Content> | null, nowMs: number): boolean {
    const leavingMs = run && momentOf(run, nowMs).leavingMs;
    return leavingMs !== null && leavingMs >= parts.leaveMs;
  }

  function draw(): void {
    cancelAnimationFrame(picture);
    clearTimeout(timer);
    const nowMs = performance.now();
    if (isOver(byHand, nowMs)) {
      byHand = null;
      if (live && !isWorthReturning(live, nowMs)) live = null;
    }
    if (isOver(live, nowMs)) live = null;
    const run = shown();
    const moment = run && !isOver(run, nowMs) ? momentOf(run, nowMs) : null;
    parts.draw(moment);
    if (run && moment) planNext(run, moment, nowMs);
    if (isOnScreen === (moment !== null)) return;
    isOnScreen = moment !== null;
    parts.onChange?.(isOnScreen);
  }

  function planNext(run: Run<Content>, moment: DrawnMoment<Content>, nowMs: number): void {
    const { content, elapsedMs, leavingMs, speed } = moment;
    if (speed === 0) return;
    const next = [[0, parts.enterMs], ...(parts.movesAgain ?? [])].find(([, until]) => elapsedMs < until!);
    const stillMs = next ? next[0]! - elapsedMs : Number.POSITIVE_INFINITY;
    if (stillMs <= 0 || leavingMs !== null || parts.isMoving?.(content))
      picture = requestAnimationFrame(draw);
    // A source that is hidden draws no pictures, and its card must end all the same.
    const endsInMs = leavingMs === null ? run.leavesAtMs - elapsedMs : parts.leaveMs - leavingMs;
    const untilMs = stillMs > 0 ? Math.min(stillMs, endsInMs) : endsInMs;
    // Without another frame a replay stands still by then.
    const pausesInMs =
      run.clock === undefined ? untilMs : run.confirmedAtMs + DEFAULT_PRESENTATION_CAP_MS - nowMs;
    if (Number.isFinite(pausesInMs)) timer = setTimeout(draw, Math.ceil(pausesInMs));
  }

  function leave(run: Run<Content>, nowMs: number): void {
    const { elapsedMs } = momentOf(run, nowMs);
    run.leavesAtMs = Math.min(run.leavesAtMs, elapsedMs);
  }

  function end(): void {
    byHand = null;
    live = null;
    draw();
  }

  return {
    show(content, { forMs, elapsedMs = 0, byHand: isByHand = false }) {
      const nowMs = performance.now();
      const run: Run<Content> = {
        content,
        elapsedMs,
        atMs: nowMs,
        leavesAtMs: forMs,
        newsAtMs: elapsedMs,
        confirmedAtMs: nowMs,
      };
      if (isByHand) byHand = run;
      else live = run;
      draw();
    },

    update(content) {
      const run = shown();
      if (!run) return;
      run.content = content;
      run.newsAtMs = momentOf(run, performance.now()).elapsedMs;
      draw();
    },

    leave() {
      if (heldSince !== null) {
        end();
        return;
      }
      const nowMs = performance.now();
      for (const run of [byHand, live]) if (run) leave(run, nowMs);
      draw();
    },

    end,

    replay(moment, clock) {
      isReplaying = true;
      const nowMs = performance.now();
      const before = replayed && momentOf(replayed, nowMs);
      const goesOn = before && moment && isSame(before, moment) && !normalizePlaybackClock(clock).paused;
      replayed = null;
      if (moment) {
        // Frames come in fits and starts. Only a replay that stands still shows its moment to the millisecond.
        const elapsedMs = goesOn ? nudged(before.elapsedMs, moment.elapsedMs) : moment.elapsedMs;
        replayed = {
          content: moment.content,
          elapsedMs,
          atMs: nowMs,
          leavesAtMs: moment.elapsedMs - (moment.leavingMs ?? Number.NEGATIVE_INFINITY),
          newsAtMs: elapsedMs,
          clock: clock ?? null,
          confirmedAtMs: nowMs,
        };
      }
      draw();
    },

    endReplay() {
      isReplaying = false;
      replayed = null;
      draw();
    },

    hold(isHeld) {
      if (isHeld === (heldSince !== null)) return;
      const nowMs = performance.now();
      if (isHeld) {
        heldSince = nowMs;
        draw();
        return;
      }
      const since = heldSince!;
      heldSince = null;
      // What began during the pause has not run at all yet.
      for (const run of [byHand, live]) if (run) run.atMs += nowMs - Math.max(run.atMs, since);
      if (byHand && !isWorthReturning(byHand, nowMs)) byHand = null;
      if (live && !isWorthReturning(live, nowMs)) live = null;
      draw();
    },

    get isHeld() {
      return heldSince !== null;
    },

    get moment() {
      const nowMs = performance.now();
      const run = shown();
      return run && !isOver(run, nowMs) ? momentOf(run, nowMs) : null;
    },

    get source() {
      const run = shown();
      if (!run) return "none";
      if (run === byHand) return "preview";
      return run === live ? "natural" : "playback";
    },
  };

  function isWorthReturning(run: Run<Content>, nowMs: number): boolean {
    return run.leavesAtMs - momentOf(run, nowMs).elapsedMs >= WORTH_RETURNING_MS;
  }

  function isSame(before: Moment<Content>, next: Moment<Content>): boolean {
    const isNear = Math.abs(before.elapsedMs - next.elapsedMs) <= LONGEST_DRIFT_MS;
    return isNear && identityOf(before.content) === identityOf(next.content);
  }
}

function nudged(fromMs: number, toMs: number): number {
  return fromMs + (toMs - fromMs) * CORRECTION;
}

/**
 * A card's motions stand in its style sheet as stopped animations for the classes "show" and "hide". Their delays begin with
 * "0ms - var(--shown)" and "0ms - var(--leaving)", so that these two place all of them.
 */
export function placeMotions(card: HTMLElement, moment: Moment<unknown> | null): void {
  card.classList.toggle("show", moment !== null);
  card.classList.toggle("hide", moment !== null && moment.leavingMs !== null);
  if (!moment) return;
  card.style.setProperty("--shown", `${moment.elapsedMs}ms`);
  card.style.setProperty("--leaving", `${moment.leavingMs ?? 0}ms`);
}
