// A simulated race as the 3D track map films it: the host's timing, and the map's own cars, camera and tags. Nothing is drawn.

import { readFileSync } from "node:fs";
import { PerspectiveCamera } from "three";
import { TRACKMAP3D_PREVIEW_SIZES } from "../../contract/regions";
import { readCircuit } from "../../desktop/host/simulator/served-circuit";
import { readSessionText } from "../../desktop/host/simulator/session-text";
import { sessionDocument } from "../../desktop/host/simulator/weekend/document";
import { CARS } from "../../desktop/host/simulator/weekend/entries";
import { telemetryAt, type View } from "../../desktop/host/simulator/weekend/moment";
import { RACE } from "../../desktop/host/simulator/weekend/session";
import { weekendOf } from "../../desktop/host/simulator/weekend/weekend";
import { createTiming } from "../../desktop/host/timing/timing";
import { wrapAngle } from "../../public/js/scene/numbers";
import { Director } from "../../public/js/trackmap3d/camera";
import { LiveRace } from "../../public/js/trackmap3d/live";
import type { RaceCar } from "../../public/js/trackmap3d/race-car";
import type { Stage } from "../../public/js/trackmap3d/stage";
import { Tags } from "../../public/js/trackmap3d/tags";
import { buildTrack, TRACKS, type TrackModel } from "../../public/js/trackmap3d/track";
import { createView } from "../../public/js/trackmap3d/view";
import { Zoom } from "../../public/js/trackmap3d/zoom";

/**
 * Sums over the whole run, which the caller turns into rates; `tags` alone is already an average.
 */
interface WatchedRace {
  cuts: readonly string[];
  /**
   * Left and right add up instead of cancelling out, and the jump at a cut is left out.
   */
  turnedDegrees: number;
  /** In a picture, on average. */
  tags: number;
  /** Tags that were in another row from one picture to the next. */
  hops: number;
  /** Cars within `CLOSE_M`, and those whose bodies are in each other. */
  closePairs: number;
  /**
   * Part of `closePairs`. Both count pairs per picture, so two cars close for one second add 30.
   */
  mergedPairs: number;
}

const PICTURE_S = 1 / 30;
const SAMPLE_EVERY = 2;
/**
 * A multiple of `SAMPLE_EVERY`, so positions are read in a picture in which timing has just
 * stepped.
 */
const POSITIONS_EVERY = 6;
const RACE_STEPS = 4;
/** The formation lap, and the seconds before it that timing needs. */
const FROM_S = 55;
const WARM_UP_S = 40;
/** Metres in one picture. */
const CUT_M = 60;
/** Pixels. No tag moves that far in one picture unless it changes its row. */
const HOP = 12;
/**
 * Has to stay above the body's length, or cars that overlap nose to tail would be passed over.
 */
const CLOSE_M = 8;
/** Metres, without the last ones of its wings. */
const BODY = { length: 5, width: 1.9 };
const VIEW = { SessionUniqueID: 1, CamCarIdx: 1 } as View;

/**
 * Plays the race picture by picture in a fixed order: telemetry, timing, cars, camera, tags. Each
 * stage reads what the one before it has just set, so a swap would measure the camera or tags
 * against the previous picture.
 */
export async function watchRace(
  trackId: number,
  format: "column" | "wide",
  zoom: number,
  minutes: number,
): Promise<WatchedRace> {
  const weekend = weekendOf(CARS, await readCircuit(".", trackId));
  const race = weekend.session(RACE.num);
  // The session's text, which hides the global `document` that `crew` puts in place for the tags.
  const document = readSessionText(sessionDocument(weekend, race, 0, 1))!;
  const track = trackOf(trackId, weekend.lap.lengthM);
  const live = new LiveRace(track);
  const { director, tags, layer } = crew(track, format, zoom);
  const timing = createTiming();
  live.feed("SessionInfo", document);
  // 160 steps, from 15 s up to 55 s, that timing alone sees; the cars get their first telemetry in
  // picture 0.
  for (let now = FROM_S - WARM_UP_S; now < FROM_S; now += 0.25) {
    timing.step(telemetryAt(race, now, VIEW), document);
  }

  const cuts: string[] = [];
  let [turned, shown, hops, closePairs, mergedPairs] = [0, 0, 0, 0, 0];
  const pictures = Math.round((minutes * 60) / PICTURE_S);
  for (let picture = 0; picture < pictures; picture++) {
    // Worked out from the picture's number, so rounding errors don't pile up over 18,000 pictures
    // in ten minutes.
    const now = FROM_S + picture * PICTURE_S;
    if (picture % SAMPLE_EVERY === 0) {
      const telemetry = telemetryAt(race, now, VIEW);
      timing.step(telemetry, document);
      live.feed("Telemetry", telemetry);
    }
    if (picture % POSITIONS_EVERY === 0) live.feed("LivePositions", timing.positions());
    // Four steps of 1/120 s make up one picture.
    for (let step = 0; step < RACE_STEPS; step++) live.step(PICTURE_S / RACE_STEPS);

    // Taken before the camera moves. The position is cloned so that a change made in place can't
    // alter it.
    const before = { heading: director.heading, pos: director.pos.clone(), whom: nameShot(director) };
    director.updateCamera(live, PICTURE_S);
    // 60 m in 1/30 s would be 1800 m/s, so a camera that follows cars can't get there without a
    // cut.
    const isCut = before.pos.distanceTo(director.pos) > CUT_M;
    // Headings on either side of a full turn differ by almost 360 degrees in plain numbers, hence
    // the wrap. Picture 0 puts the camera in its first place, which is not listed as a cut.
    if (!isCut) turned += Math.abs(wrapAngle(director.heading - before.heading));
    else if (picture > 0) cuts.push(`${now.toFixed(1)} s: ${before.whom} → ${nameShot(director)}`);

    // Tags in sight before the update. Hidden ones are left out first, as they may have no
    // position yet for `top` to read.
    const heights = new Map(layer.parts.filter(({ isShown }) => isShown).map((tag) => [tag, tag.top]));
    tags.updateLabels(live, director, PICTURE_S);
    // A tag that has just appeared is compared with itself and so makes no hop. One that goes from
    // 100 to 120 pixels makes one, unless the picture was cut.
    for (const tag of layer.parts.filter(({ isShown }) => isShown)) {
      shown++;
      if (!isCut && Math.abs(tag.top - (heights.get(tag) ?? tag.top)) > HOP) hops++;
    }
    // Before the start they stand and roll closer than cars can.
    const close = timing.positions().meta.preStart ? [] : pairsOf(live.cars);
    // The cheap test along the road comes first, and the boxes are compared just for pairs that
    // pass it.
    for (const [one, other] of close) {
      if (Math.abs(live.gapMeters(one, other)) > CLOSE_M) continue;
      closePairs++;
      if (areMerged(track, one, other)) mergedPairs++;
    }
  }
  return {
    cuts,
    turnedDegrees: (turned * 180) / Math.PI,
    tags: shown / pictures,
    hops,
    closePairs,
    mergedPairs,
  };
}

/**
 * Later spreads win: the label and width are fallbacks for a track that `TRACKS` doesn't set,
 * while the weekend's lap length overrides both sources. The paths are relative, so the program
 * has to start in the repository's root.
 */
function trackOf(trackId: number, lengthM: number) {
  const outlines = JSON.parse(readFileSync("public/data/tracks.json", "utf8"));
  const record = JSON.parse(readFileSync(`public/data/tracks/${outlines[trackId]}.json`, "utf8"));
  return { ...buildTrack(record, { label: "", widthM: 14, ...TRACKS[trackId], lengthM }), id: trackId };
}

/**
 * Sets up the map's camera and tags without a page. The stage has no more than a camera and a
 * size, so code that reaches for another part of it finds undefined.
 */
function crew(track: ReturnType<typeof trackOf>, format: "column" | "wide", fraction: number) {
  const size = TRACKMAP3D_PREVIEW_SIZES[format];
  const stage = { camera: new PerspectiveCamera(30, size.width / size.height), size } as Stage;
  const view = createView();
  view.format = format === "wide" ? "16:9" : "column";
  const zoom = new Zoom(stage, track, view);
  zoom.setZoomFraction(fraction);
  const director = new Director(stage, track, zoom);
  const layer = new TagElement();
  // Replaces the global for the whole process, and has to come before `Tags` is made below, so
  // that the elements it creates are of this kind.
  Object.assign(globalThis, { document: { createElement: () => new TagElement() } });
  return { director, layer, tags: new Tags(layer as unknown as HTMLElement, stage, track, view) };
}

/**
 * Pairs each item with those after it, so no pair comes twice: three cars give three pairs, one or
 * none give an empty list.
 */
function pairsOf<Item>(items: readonly Item[]): [Item, Item][] {
  return items.flatMap((one, i) => items.slice(i + 1).map((other): [Item, Item] => [one, other]));
}

/** Two boxes are apart if they are along a side of one of them. */
function areMerged(track: TrackModel, one: RaceCar, other: RaceCar): boolean {
  const [from, to] = [track.point(one.s, one.seenLat), track.point(other.s, other.seenLat)];
  const [x, z] = [to.x - from.x, to.z - from.z];
  const [ahead, otherAhead] = [track.tangent(one.s), track.tangent(other.s)];
  // Cosine and sine of the angle between the cars, without sign. This holds as long as the
  // tangents have length 1.
  const cos = Math.abs(ahead.x * otherAhead.x + ahead.z * otherAhead.z);
  const sin = Math.abs(ahead.x * otherAhead.z - ahead.z * otherAhead.x);
  // Half of one box plus the half that the other, turned, takes up in the same direction. Parallel
  // cars give 5 and 1.9; at 30 degrees it is about 5.14 and 3.02.
  const length = (BODY.length * (1 + cos) + BODY.width * sin) / 2;
  const width = (BODY.width * (1 + cos) + BODY.length * sin) / 2;
  // Tested along the sides of both boxes, and one gap is enough to part them. Parallel cars 4 m
  // apart lengthwise and 1.5 m sideways are merged; at 2 m sideways they are not.
  return [ahead, otherAhead].every(
    (along) => Math.abs(x * along.x + z * along.z) < length && Math.abs(x * along.z - z * along.x) < width,
  );
}

/**
 * Gives, for example, "A and B, 0.45 s", or the names alone when there is no pair.
 */
function nameShot({ followed, pair }: Director): string {
  return `${followed.map(({ name }) => name).join(" and ")}${pair ? `, ${pair.gap.toFixed(2)} s` : ""}`;
}

/** As much of a page's element as tags need. Its letters are of average width. */
class TagElement {
  className = "";
  textContent = "";
  readonly parts: TagElement[] = [];
  /**
   * Hidden from the start, so a new tag doesn't count as shown before it has been placed.
   */
  readonly style = { visibility: "hidden", transform: "", setProperty() {} };
  /**
   * Takes any class that is toggled as the one for small letters.
   */
  readonly classList = { toggle: (_: string, isOn: boolean) => (this.isSmall = isOn) };
  private isSmall = false;

  append(...parts: TagElement[]): void {
    this.parts.push(...parts);
  }
  get isShown(): boolean {
    return this.style.visibility !== "hidden";
  }
  /**
   * Counts the letters of its direct parts, plus one for each part. A single part of five letters
   * is 12 + 6 x 7.7 = 58.2 wide, or 51 when small.
   */
  get offsetWidth(): number {
    const letters = this.parts.reduce((sum, { textContent }) => sum + textContent.length + 1, 0);
    return 12 + letters * (this.isSmall ? 6.5 : 7.7);
  }
  /**
   * Reads the second value of the transform, so "translate(10px, 24px)" gives 24. It needs whole
   * pixels and throws while the transform is empty, so ask `isShown` first.
   */
  get top(): number {
    return Number(/, (-?\d+)px/.exec(this.style.transform)![1]);
  }
}
