// The drivers' tags over the picture. Each stands above its car, and higher where another one is in its way.

import { Vector3 } from "three";
import { clamp } from "../scene/numbers";
import type { Director } from "./camera";
import type { RaceCar, RaceSource } from "./race-car";
import type { Stage } from "./stage";
import type { TrackModel } from "./track";
import type { MapView } from "./view";

interface Tag {
  element: HTMLElement;
  position: HTMLElement;
  name: HTMLElement;
  /** All that is written on it, and how. */
  look: string;
  /** Whole pixels. */
  x: number;
  y: number;
  width: number;
  /** Pixels above its usual place: infinitely many when there is no room for it. */
  raised: number;
  /** Seconds since its place was chosen. */
  stoodFor: number;
}

/** Metres to the camera beyond which tags are small. */
const SMALL_FROM = 380;
/** Pixels from one row of tags to the next, and by how many rows a tag makes way at most. */
const ROW = { large: 24, small: 21 };
const MOST_ROWS = 6;
/** Pixels from a small tag's place to its upper edge. Seen from far away, cars stay in the picture, and no tag is raised out of it. */
const ABOVE_PLACE = 32;
/** Pixels between two tags in one row, and from a tag's place to the picture's edges. */
const BESIDE = 4;
const EDGE = { left: 8, right: 2 };
/** Of a tag that hasn't been laid out. */
const USUAL_WIDTH = 90;
/**
 * Seconds that a tag keeps its place if it can, and pixels of free room that it needs to come down. Without them it would
 * flicker with each metre that cars gain and lose.
 */
const STANDS_FOR = 1;
const TO_COME_DOWN = 8;
/** Metres from the road to the top of a car. */
const CAR_HEIGHT = 1.2;
/** From the middle of the picture, with 1 at its edge. */
const FURTHEST = 1.1;

export class Tags {
  private readonly tags = new Map<number, Tag>();
  private readonly projected = new Vector3();
  private readonly ground = { x: 0, z: 0 };

  constructor(
    private readonly layer: HTMLElement,
    private readonly stage: Stage,
    private readonly track: TrackModel,
    private readonly view: MapView,
  ) {}

  updateLabels({ order }: RaceSource, cam: Director, elapsedS: number): void {
    const isFar = cam.dist > SMALL_FROM;
    const isSmall = isFar || this.view.format === "column";
    const row = isSmall ? ROW.small : ROW.large;
    const top = isFar ? ABOVE_PLACE : Number.NEGATIVE_INFINITY;
    const shown: Tag[] = [];
    for (const car of order) {
      const tag = this.tagFor(car);
      write(tag, car, isSmall);
      tag.stoodFor += elapsedS;
      if (this.putOver(car, tag) && makeWay(tag, shown, row, top)) shown.push(tag);
    }
    for (const tag of this.tags.values()) {
      const { style } = tag.element;
      const isShown = shown.includes(tag);
      style.visibility = isShown ? "" : "hidden";
      if (isShown) style.transform = `translate(${tag.x}px, ${tag.y}px)`;
    }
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
    const tag = { element, position, name, look: "", x: 0, y: 0, width: 0, raised: 0, stoodFor: 0 };
    this.tags.set(idx, tag);
    return tag;
  }

  /** False when the car is outside the picture. */
  private putOver(car: RaceCar, tag: Tag): boolean {
    const { camera, size } = this.stage;
    const { x, z } = this.track.point(car.s, car.seenLat, this.ground);
    const at = this.projected.set(x, CAR_HEIGHT, z).project(camera);
    tag.width = tag.element.offsetWidth || USUAL_WIDTH;
    const furthest = Math.max(EDGE.left, size.width - tag.width - EDGE.right);
    tag.x = Math.round(clamp((at.x * 0.5 + 0.5) * size.width, EDGE.left, furthest));
    tag.y = Math.round((-at.y * 0.5 + 0.5) * size.height);
    return at.z < 1 && Math.abs(at.x) < FURTHEST && Math.abs(at.y) < FURTHEST;
  }
}

function write(tag: Tag, car: RaceCar, isSmall: boolean): void {
  const position = car.position === 0 ? `#${car.number}` : `P${car.position}`;
  const look = [position, car.name, car.trail, isSmall].join("|");
  if (look === tag.look) return;
  tag.look = look;
  tag.position.textContent = position;
  tag.name.textContent = car.name;
  tag.element.classList.toggle("small", isSmall);
  tag.element.style.setProperty("--c", car.trail);
}

/** False when another tag is in its way from the highest row too: nobody could read either. */
function makeWay(tag: Tag, shown: readonly Tag[], row: number, top: number): boolean {
  const usual = tag.y;
  const wasShown = Number.isFinite(tag.raised);
  // One that comes back into a gap just large enough for it would be gone again at once.
  const space = wasShown ? 0 : row;
  tag.y = usual - tag.raised;
  const isCutOff = wasShown && tag.raised > 0 && tag.y < top;
  if (tag.stoodFor > STANDS_FOR || isCutOff || findInTheWay(tag, shown, row)) {
    tag.y = usual;
    let inTheWay = findInTheWay(tag, shown, row, tag.raised > 0 ? Math.max(space, TO_COME_DOWN) : 0);
    for (let rows = 0; inTheWay && rows < MOST_ROWS; rows += 1 + space / row) {
      tag.y = inTheWay.y - row - space;
      inTheWay = findInTheWay(tag, shown, row, space);
    }
    const hasRoom = !inTheWay && (tag.y === usual || tag.y >= top);
    tag.raised = hasRoom ? usual - tag.y : Number.POSITIVE_INFINITY;
    tag.stoodFor = 0;
  }
  return Number.isFinite(tag.raised);
}

function findInTheWay(tag: Tag, shown: readonly Tag[], row: number, space = 0): Tag | undefined {
  return shown.find(
    (other) =>
      other.x < tag.x + tag.width + BESIDE + space &&
      tag.x < other.x + other.width + BESIDE + space &&
      Math.abs(tag.y - other.y) < row + space,
  );
}
