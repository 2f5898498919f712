// What the operator asks for with the panel's buttons: whatever is called up comes, unless the panel says why not, and whatever is taken
// off stays away until something brings it back.

import { BLOCKING_ITEMS, type RegionItem, regionOf, TARGETS, type Target } from "../../contract/regions";
import { isDrsEnabled, newsRules } from "../../desktop/host/events/news";
import { isOn } from "../../desktop/host/regions/item-settings";
import type { OnAir } from "./air-host";
import type { Graphic } from "./air-pages";

/** `awaited`: sequences that are to come by themselves. */
export function watchRequests({ race, road, replay, host }: OnAir, awaited: ReadonlySet<RegionItem>) {
  /** Until somebody sees them, or has reason not to. */
  const called = new Set<Graphic>();
  /** Until there is reason for them to come again. */
  const takenOff = new Set<Graphic>();

  /** And after it whatever is set to follow. */
  function expectAgain(item: Graphic): void {
    takenOff.delete(item);
    for (const next of BLOCKING_ITEMS) if (host.config[next].startAfter === item) expectAgain(next);
  }

  /** These were only put forward, come with the race, or follow something that is still to come. */
  function comesByItself(item: Graphic): boolean {
    const { showings, waiting } = host.schedule.regions;
    const before = new Set<string>([...showings, ...waiting].map((one) => one.item));
    for (const sequence of awaited) before.add(sequence);
    const isToFollow = BLOCKING_ITEMS.some(
      (sequence) => sequence === item && before.has(host.config[sequence].startAfter),
    );
    const isOnlyCamera = item === "nametag" && host.air[item]?.isWaiting === true;
    const isInLane = item === "pitstop" && race.isInPitLane();
    return item === "standings" || item === "corner" || isInLane || isOnlyCamera || isToFollow;
  }

  function forgetWhatCannotCome(): void {
    // By its turn it may not be true any more.
    const isDrsOver = !isDrsEnabled(race.live().meta, newsRules(host.config)) || race.now.part === "closing";
    if (isDrsOver) called.delete("drsEnable");
    for (const item of called) {
      const { targets = [], isWaiting = false } = host.air[item] ?? {};
      const isWatched = road
        .pagesOf(item)
        .some((page) => !page.isHidden && isOn(item, page.target, host.config));
      // The panel says that nobody sees it, and it is over by the time that somebody looks. Or its last page was closed before it came.
      const isUnseen = targets.length === 0 && !isWaiting;
      // One page of the notices answers for all of them.
      if (!isWatched && regionOf(item) === "top") called.delete(item);
      if (isUnseen && (!isWatched || (replay.isScanning && host.air[item]))) called.delete(item);
    }
  }

  return {
    called,
    takenOff,
    expectAgain,
    callUp(item: Graphic, isUnseen: boolean) {
      takenOff.delete(item);
      // Two that are called up share no region, but sequences wait for one another.
      if (regionOf(item) !== "fullscreen")
        for (const other of called) if (regionOf(other) === regionOf(item)) called.delete(other);
      if (!isUnseen) called.add(item);
    },
    takeOff(item: Graphic) {
      if (!comesByItself(item)) takenOff.add(item);
      called.delete(item);
    },
    /** `seenOn`: what viewers see on an output. */
    *wrongNow(seenOn: (target: Target) => Iterable<Graphic>): Iterable<string> {
      for (const target of TARGETS)
        for (const item of seenOn(target)) {
          called.delete(item);
          if (takenOff.has(item) && !replay.onAir.has(item))
            yield `${item} was taken off, and is seen (${target})`;
        }
      forgetWhatCannotCome();
      for (const item of called) if (!host.air[item]) yield `${item} was called up, and never came`;
    },
  };
}
