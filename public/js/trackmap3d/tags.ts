// The drivers' tags over the picture. Whoever is followed has his for certain, and the others where there is room.

import { Vector3 } from "three";
import { contrastRatio } from "../driver-format";
import { clamp, smoothstep } from "../scene/numbers";
import type { Stage } from "../scene/stage";
import {
  arrangeLabels,
  type LabelledDot,
  type Moment,
  type Point,
  type Size,
} from "../trackmap/label-places";
import type { Director } from "./camera";
import { lighten } from "./live";
import type { RaceCar, RaceSource } from "./race-car";
import type { TrackModel } from "./track";
import type { MapView } from "./view";

interface Tag {
  dot: LabelledDot;
  element: HTMLElement;
  position: HTMLElement;
  name: HTMLElement;
  /** All that its width and colour depend on. */
  look: string;
}

const PLATE = "#0d0d16";
const READABLE = 4.5;
/** Metres to the camera beyond which tags are small, and most of them without a name. */
const SMALL_FROM = 380;
const BARE_FROM = 700;
/** A tag's usual place, one on either side of its car, and those further up. */
const PLACES = 9;
/** Pixels from a car to a tag beside it. */
const BESIDE = 8;
/** Pixels: the height of a row, and how far a tag reaches above its car. */
const LARGE = { row: 24, above: 38 };
const SMALL = { row: 21, above: 32 };
/** Pixels between a car and the line from its tag. */
const CAR_TOP = 9;
/** Metres from its middle to its nose. */
const HALF_CAR = 2.8;
/** Pixels. Cars closer in height are beside each other. */
const SIDE_BY_SIDE = 6;
/** Seconds. */
const SOON = 1.5;
const LATER = 4;

export class Tags {
  private readonly tags = new Map<number, Tag>();
  private readonly projected = new Vector3();
  private readonly ground = { x: 0, z: 0 };
  private pictures = 0;
  /** Of the next picture's tags, in pixels. */
  private readonly sizes = {
    isSmall: false,
    /** Only important cars have their names. */
    isFar: false,
    /** Metres per second that the camera drives along. */
    carried: 0,
    dotRadius: 0,
    row: 0,
    above: 0,
  };

  constructor(
    private readonly layer: HTMLElement,
    private readonly stage: Stage,
    private readonly track: TrackModel,
    private readonly view: MapView,
  ) {}

  updateLabels({ order }: RaceSource, cam: Director, elapsedS: number): void {
    const { followed } = cam;
    this.measure(cam);
    const shown = new Set<Tag>();
    let important = 0;
    for (const car of byImportance(order, followed)) {
      const tag = this.tagFor(car);
      const isImportant = followed.includes(car) || car === order[0];
      if (!this.follow(car, tag, isImportant)) continue;
      if (isImportant) important++;
      shown.add(tag);
    }
    this.arrange([...shown], elapsedS, important);
    for (const tag of this.tags.values()) {
      if (!shown.has(tag)) {
        tag.dot.place = -1;
        tag.dot.opacity = 0;
      }
      putTag(tag);
    }
  }

  private measure(cam: Director): void {
    const { sizes } = this;
    sizes.isSmall = cam.dist > SMALL_FROM || this.view.format === "column";
    sizes.isFar = cam.dist > BARE_FROM;
    // Close by, the camera drives along: only what cars gain on each other moves them in the picture.
    sizes.carried = (cam.focusCar?.speed ?? 0) * (1 - smoothstep(240, 620, cam.dist));
    const pixelsPerMetre = cam.groundPixelsPerMeter();
    sizes.dotRadius = clamp(2 * pixelsPerMetre, 4, 22);
    const { row, above } = sizes.isSmall ? SMALL : LARGE;
    sizes.row = row;
    // Close by, a tag would otherwise lie on the nose of its car.
    sizes.above = above + clamp(HALF_CAR * pixelsPerMetre - 10, 0, 40);
  }

  /** False when the car is outside the picture. */
  private follow(car: RaceCar, tag: Tag, isImportant: boolean): boolean {
    const { dot } = tag;
    const { carried, isSmall, isFar, dotRadius, row, above } = this.sizes;
    if (!this.project(car, 0, dot.now)) return false;
    this.project(car, (car.speed - carried) * SOON, dot.soon);
    this.project(car, (car.speed - carried) * LATER, dot.later);
    this.write(tag, car, isSmall, isFar && !isImportant);
    dot.shape.dotRadius = dotRadius;
    this.setPlaces(dot, row, above);
    // Half a tag at the edge of the picture can't be read.
    const top = dot.now.y + (dot.shape.places[dot.place]?.y ?? 0);
    if (top < 0 || top + dot.shape.height > this.stage.size.height) dot.isLeaving = true;
    return true;
  }

  private arrange(tags: readonly Tag[], elapsedS: number, important: number): void {
    const { width, height } = this.stage.size;
    const dots = tags.map(({ dot }) => dot);
    const misleads = (dot: LabelledDot, moment: Moment, left: number, top: number) =>
      dots.some(
        (other) =>
          (other !== dot && belongsTo(other[moment], dot[moment], dot.shape, left, top)) ||
          isOutOfOrder(dot, other, moment, left, top),
      );
    arrangeLabels(dots, elapsedS * 1000, { width, height, misleads }, this.pictures++, important);
  }

  private tagFor({ idx }: RaceCar): Tag {
    const known = this.tags.get(idx);
    if (known) return known;
    const element = document.createElement("div");
    element.className = "tag";
    const position = document.createElement("b");
    const name = document.createElement("span");
    element.append(position, name);
    this.layer.append(element);
    const point = () => ({ x: 0, y: 0 });
    const dot: LabelledDot = {
      now: point(),
      soon: point(),
      later: point(),
      place: -1,
      isLeaving: false,
      opacity: 0,
      shape: { dotRadius: 0, width: 0, height: 0, places: Array.from({ length: PLACES }, point) },
    };
    const tag: Tag = { dot, element, position, name, look: "" };
    this.tags.set(idx, tag);
    return tag;
  }

  /** Where the car will be on screen after so many metres. False when that is outside the picture. */
  private project(car: RaceCar, metresAhead: number, out: { x: number; y: number }): boolean {
    const s = car.s + metresAhead;
    const { x, z } = this.track.point(s, car.lat, this.ground);
    const at = this.projected.set(x, 1.2 + this.track.heightAt(s), z).project(this.stage.camera);
    out.x = (at.x * 0.5 + 0.5) * this.stage.size.width;
    out.y = (-at.y * 0.5 + 0.5) * this.stage.size.height;
    return at.z < 1 && Math.abs(at.x) < 1.1 && Math.abs(at.y) < 1.1;
  }

  private write(tag: Tag, car: RaceCar, isSmall: boolean, isBare: boolean): void {
    const position = car.position === 0 ? `#${car.number}` : `P${car.position}`;
    const look = [position, car.name, car.trail, isSmall, isBare].join("|");
    if (look === tag.look) return;
    tag.look = look;
    tag.position.textContent = position;
    tag.name.textContent = isBare ? "" : car.name;
    tag.element.classList.toggle("small", isSmall);
    tag.element.style.setProperty("--c", readable(car.trail));
    tag.element.style.display = "";
    tag.dot.shape.width = tag.element.offsetWidth;
    tag.dot.shape.height = tag.element.offsetHeight;
  }

  /** Above its car, beside it or further up, and never over the left or right edge. */
  private setPlaces({ now, shape }: LabelledDot, row: number, above: number): void {
    const { width, height, places, dotRadius } = shape;
    const furthest = Math.max(2, this.stage.size.width - width - 2);
    const left = clamp(now.x - 6, 2, furthest) - now.x;
    const aside = 1.5 * dotRadius + BESIDE;
    const [usual, toTheRight, toTheLeft, ...higher] = places;
    Object.assign(usual!, { x: left, y: -above });
    Object.assign(toTheRight!, { x: aside, y: -height / 2 });
    Object.assign(toTheLeft!, { x: -aside - width, y: -height / 2 });
    for (const [i, place] of higher.entries()) Object.assign(place, { x: left, y: -above - (i + 1) * row });
  }
}

/** Tags only give way upwards, so the car behind, which is lower in the picture, goes first. */
function byImportance(order: readonly RaceCar[], followed: readonly RaceCar[]): RaceCar[] {
  const nearestFirst = [...followed].reverse();
  return [...nearestFirst, ...order.filter((car) => !followed.includes(car))];
}

/** Whoever is under a tag, or right below it, seems to be the one that it names. */
function belongsTo(other: Point, own: Point, { width, height }: Size, left: number, top: number): boolean {
  if (other.x < left || other.x > left + width || other.y < top) return false;
  return other.y < Math.max(own.y, top + height);
}

/** Of two tags above each other, the upper one belongs to the car further up the road. */
function isOutOfOrder(
  dot: LabelledDot,
  other: LabelledDot,
  moment: Moment,
  left: number,
  top: number,
): boolean {
  const others = other.shape.places[other.place];
  if (other === dot || !others || other.isLeaving) return false;
  const otherLeft = other[moment].x + others.x;
  if (left > otherLeft + other.shape.width || otherLeft > left + dot.shape.width) return false;
  const carsApart = dot[moment].y - other[moment].y;
  const tagsApart = top - other[moment].y - others.y;
  return Math.abs(carsApart) > SIDE_BY_SIDE && carsApart * tagsApart < 0;
}

function putTag({ dot, element }: Tag): void {
  const { now, shape, place, opacity } = dot;
  const isShown = place >= 0 && opacity > 0;
  element.style.display = isShown ? "" : "none";
  if (!isShown) return;
  const { x, y } = shape.places[place]!;
  element.style.opacity = String(opacity);
  // A line down to the car, since a tag may stand far above it. Beside it there is none.
  element.style.setProperty("--car-x", `${Math.round(-x)}px`);
  element.style.setProperty("--car-y", `${Math.round(Math.max(0, -y - shape.height - CAR_TOP))}px`);
  element.style.transform = `translate(${Math.round(now.x + x)}px, ${Math.round(now.y + y)}px)`;
}

/** Dark red and dark green can't be read on the plate. */
function readable(colour: string): string {
  let lighter = colour;
  for (let share = 0.1; contrastRatio(lighter, PLATE) < READABLE && share < 1; share += 0.1) {
    lighter = lighten(colour, share);
  }
  return lighter;
}
