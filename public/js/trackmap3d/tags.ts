// The drivers' tags over the picture. Whoever is followed has his for certain, and the others where there is room.

import { Vector3 } from "three";
import { contrastRatio } from "../driver-format";
import { clamp } from "../scene/numbers";
import type { Stage } from "../scene/stage";
import type { LabelledDot, Moment, Point, Size } from "../trackmap/label-places";
import type { Director, Drive } from "./camera";
import { lighten } from "./live";
import type { RaceCar, RaceSource } from "./race-car";
import { arrangeTags, READ_IN, type TagSpot } from "./tag-places";
import type { GroundPoint, TrackModel } from "./track";
import type { MapView } from "./view";

interface Tag {
  dot: TagSpot;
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
/** Metres from its middle to its nose, and from the road to its top. */
const HALF_CAR = 2.8;
const CAR_HEIGHT = 1.2;
/** Pixels between a tag and the picture's edge, and from a tag's left end to its car. */
const FRAME = 2;
const OVERHANG = 6;
/** Pixels. Cars closer in height are beside each other. */
const SIDE_BY_SIDE = 6;
/** Seconds. */
const SOON = 1.5;
const LATER = 3;
/** From the middle of the picture to beyond its edge, for a car whose tag has yet to be read. */
const EDGE = 1;
const BEYOND = 3;

export class Tags {
  private readonly tags = new Map<number, Tag>();
  private readonly projected = new Vector3();
  private readonly ground = { x: 0, z: 0 };
  private pictures = 0;
  private soon?: Drive;
  private later?: Drive;
  /** Of the next picture's tags, in pixels. */
  private readonly sizes = {
    isSmall: false,
    /** Only important cars have their names. */
    isFar: false,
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
    const shown: Tag[] = [];
    let important = 0;
    for (const car of byImportance(order, followed)) {
      const tag = this.tagFor(car);
      const isImportant = followed.includes(car) || car === order[0];
      if (!this.follow(car, tag, isImportant)) continue;
      if (isImportant) important++;
      shown.push(tag);
    }
    // Whoever turns into the pits is gone at once, but not his name.
    for (const tag of this.tags.values()) {
      if (tag.dot.place >= 0 && tag.dot.shownFor < READ_IN && !shown.includes(tag)) shown.push(tag);
    }
    this.arrange(shown, elapsedS, important);
    const { size } = this.stage;
    for (const tag of this.tags.values()) {
      if (!shown.includes(tag)) {
        tag.dot.place = -1;
        tag.dot.opacity = 0;
      }
      putTag(tag, size);
    }
  }

  private measure(cam: Director): void {
    const { sizes } = this;
    sizes.isSmall = cam.dist > SMALL_FROM || this.view.format === "column";
    sizes.isFar = cam.dist > BARE_FROM;
    this.soon = cam.driveOf(SOON);
    this.later = cam.driveOf(LATER);
    const pixelsPerMetre = cam.groundPixelsPerMeter();
    sizes.dotRadius = clamp(2 * pixelsPerMetre, 4, 22);
    const { row, above } = sizes.isSmall ? SMALL : LARGE;
    sizes.row = row;
    // Close by, a tag would otherwise lie on the nose of its car.
    sizes.above = above + clamp(HALF_CAR * pixelsPerMetre - 10, 0, 40);
  }

  /** False when the car is far outside the picture. */
  private follow(car: RaceCar, tag: Tag, isImportant: boolean): boolean {
    const { dot } = tag;
    const { isSmall, isFar, dotRadius, row, above } = this.sizes;
    const outside = this.project(car, 0, undefined, dot.now);
    // A tag that has yet to be read waits at the edge of the picture.
    if (outside > (dot.place >= 0 ? BEYOND : EDGE)) return false;
    this.project(car, SOON, this.soon, dot.soon);
    this.project(car, LATER, this.later, dot.later);
    this.write(tag, car, isSmall, isFar && !isImportant);
    dot.shape.dotRadius = dotRadius;
    this.setPlaces(dot, row, above);
    // Half a tag at the edge of the picture can't be read.
    const top = dot.now.y + (dot.shape.places[dot.place]?.y ?? 0);
    dot.isOut = outside > EDGE || top < 0 || top + dot.shape.height > this.stage.size.height;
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
    arrangeTags(dots, { width, height, misleads }, { elapsedS, turn: this.pictures++, important });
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
    const dot: TagSpot = {
      now: point(),
      soon: point(),
      later: point(),
      place: -1,
      isLeaving: false,
      isOut: false,
      shownFor: 0,
      stoodFor: 0,
      offset: point(),
      opacity: 0,
      shape: { dotRadius: 0, width: 0, height: 0, places: Array.from({ length: PLACES }, point) },
    };
    const tag: Tag = { dot, element, position, name, look: "" };
    this.tags.set(idx, tag);
    return tag;
  }

  /** Where on screen the car will be by then, if the camera moves like this. Gives how far outside that is, from 1 at the edge. */
  private project(car: RaceCar, seconds: number, drive: Drive | undefined, out: Point): number {
    const s = car.s + car.speed * seconds;
    const ground = this.track.point(s, car.seenLat, this.ground);
    if (drive) takeBack(ground, drive);
    const { x, z } = ground;
    const at = this.projected.set(x, CAR_HEIGHT, z).project(this.stage.camera);
    out.x = (at.x * 0.5 + 0.5) * this.stage.size.width;
    out.y = (-at.y * 0.5 + 0.5) * this.stage.size.height;
    return at.z < 1 ? Math.max(Math.abs(at.x), Math.abs(at.y)) : Number.POSITIVE_INFINITY;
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
    const furthest = Math.max(FRAME, this.stage.size.width - width - FRAME);
    const left = clamp(now.x - OVERHANG, FRAME, furthest) - now.x;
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

/** To where it would have to be now, to look as it will once the camera has driven on. */
function takeBack(point: GroundPoint, { from, to, turned }: Drive): void {
  const [x, z] = [point.x - to.x, point.z - to.z];
  const [cos, sin] = [Math.cos(turned), Math.sin(turned)];
  point.x = from.x + x * cos - z * sin;
  point.z = from.z + x * sin + z * cos;
}

function putTag({ dot, element }: Tag, picture: Size): void {
  const { now, shape, place, opacity, offset } = dot;
  const isShown = place >= 0 && opacity > 0;
  element.style.display = isShown ? "" : "none";
  if (!isShown) return;
  const left = clamp(now.x + offset.x, FRAME, Math.max(FRAME, picture.width - shape.width - FRAME));
  const top = clamp(now.y + offset.y, 0, picture.height - shape.height);
  element.style.opacity = String(opacity);
  // A line down to the car, since a tag may stand far above it. Beside it there is none.
  element.style.setProperty("--car-x", `${Math.round(now.x - left)}px`);
  element.style.setProperty("--car-y", `${Math.round(Math.max(0, now.y - top - shape.height - CAR_TOP))}px`);
  element.style.transform = `translate(${Math.round(left)}px, ${Math.round(top)}px)`;
}

/** Dark red and dark green can't be read on the plate. */
function readable(colour: string): string {
  let lighter = colour;
  for (let share = 0.1; contrastRatio(lighter, PLATE) < READABLE && share < 1; share += 0.1) {
    lighter = lighten(colour, share);
  }
  return lighter;
}
