// Where the names over the cars on the 3D map have room: apart from each other, and beside the cars. Each has a few places around its
// car.

export interface Size {
  width: number;
  height: number;
}

export interface Picture extends Size {
  /** Whether a label there would seem to belong to something else. */
  misleads?(dot: LabelledDot, moment: Moment, left: number, top: number): boolean;
}

export interface LabelShape extends Size {
  dotRadius: number;
  /** From the dot's middle to the label's upper left corner, for each place. The first one is the usual place. */
  places: readonly Point[];
}

export interface Point {
  x: number;
  y: number;
}

export interface LabelledDot {
  now: Point;
  /** Where it will be in a moment and a little later, so that no label comes only to leave again. */
  soon: Point;
  later: Point;
  shape: LabelShape;
  /** Index of the label's place; -1 while it has none. */
  place: number;
  isLeaving: boolean;
  /** Of the label, from 0 to 1. */
  opacity: number;
  /** Viewers look for it, and would take any label beside it for its own. */
  isLookedFor?: boolean;
}

export type Moment = "now" | "soon" | "later";
const MOMENTS: readonly Moment[] = ["now", "soon", "later"];

export const FADE_MS = 140;
/** Pictures. Looking for a place is most of the work. */
export const MOVES_EVERY = 6;
/** Pixels between two labels: few for one that is there, more for one that comes, many to return to the usual place. */
export const SPACE = { stay: 0.5, come: 6, comeNearer: 12, goBack: 60 };
/** Heights of a label. One that is so much further from its dot than need be seems to belong to nobody. */
const FAR = 1.5;
/** How much of another car's dot must be left to see, in shares of its radius from the middle. */
const UNCOVERED = { stay: 0.2, come: 0.7 };
/** The same around one that viewers look for. */
const CLEAR = { stay: 1.6, come: 2.4 };

/** Most cars pass under a label before it could have faded. */
export function staysHidden(dot: LabelledDot, other: LabelledDot, isImportant: boolean): boolean {
  const isHidden = (moment: Moment) => hidesDot(dot, dot.place, other, moment, "stay");
  return isHidden("now") && (isImportant || isHidden("soon"));
}

export function hasMuchNearerPlace(
  dot: LabelledDot,
  dots: readonly LabelledDot[],
  picture: Picture,
): boolean {
  const { width, height, places } = dot.shape;
  const away = ({ x, y }: Point) => Math.hypot(x + width / 2, y + height / 2);
  const near = away(places[dot.place]!) - FAR * height;
  return places.some(
    (at, place) => away(at) < near && isGoodPlace(dot, place, dots, dots, picture, SPACE.comeNearer),
  );
}

export function findPlace(
  dot: LabelledDot,
  labels: readonly LabelledDot[],
  uncovered: readonly LabelledDot[],
  picture: Picture,
  moments = MOMENTS,
): number {
  return dot.shape.places.findIndex((_, place) =>
    isGoodPlace(dot, place, labels, uncovered, picture, SPACE.come, moments),
  );
}

/** Inside the picture, apart from these labels and beside these dots, now and for a while. */
export function isGoodPlace(
  dot: LabelledDot,
  place: number,
  labels: readonly LabelledDot[],
  uncovered: readonly LabelledDot[],
  picture: Picture,
  space: number,
  moments = MOMENTS,
): boolean {
  return moments.every(
    (moment) =>
      isInside(dot, place, moment, picture) &&
      !labels.some((other) => labelsTouch(dot, place, other, moment, space)) &&
      !uncovered.some((other) => hidesDot(dot, place, other, moment, "come")) &&
      !misleads(dot, place, moment, picture),
  );
}

export function misleads(dot: LabelledDot, place: number, moment: Moment, picture: Picture): boolean {
  const at = dot.shape.places[place]!;
  return picture.misleads?.(dot, moment, dot[moment].x + at.x, dot[moment].y + at.y) ?? false;
}

export function isInside(dot: LabelledDot, place: number, moment: Moment, picture: Picture): boolean {
  const { width, height, places } = dot.shape;
  const left = dot[moment].x + places[place]!.x;
  const top = dot[moment].y + places[place]!.y;
  return left >= 0 && top >= 0 && left + width <= picture.width && top + height <= picture.height;
}

export function labelsTouch(
  dot: LabelledDot,
  place: number,
  other: LabelledDot,
  moment: Moment,
  space: number,
): boolean {
  const own = dot.shape.places[place];
  const others = other.shape.places[other.place];
  if (other === dot || !own || !others) return false;
  const right = dot[moment].x + own.x - other[moment].x - others.x;
  const down = dot[moment].y + own.y - other[moment].y - others.y;
  return (
    right < other.shape.width + space &&
    -right < dot.shape.width + space &&
    down < other.shape.height + space &&
    -down < dot.shape.height + space
  );
}

function hidesDot(
  dot: LabelledDot,
  place: number,
  other: LabelledDot,
  moment: Moment,
  purpose: keyof typeof UNCOVERED,
): boolean {
  const own = dot.shape.places[place];
  if (other === dot || !own) return false;
  const { width, height } = dot.shape;
  const right = other[moment].x - dot[moment].x - own.x;
  const down = other[moment].y - dot[moment].y - own.y;
  const reach = other.shape.dotRadius * (other.isLookedFor ? CLEAR : UNCOVERED)[purpose];
  return right > -reach && right < width + reach && down > -reach && down < height + reach;
}
