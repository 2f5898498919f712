// Bands and curves on the ground, in metres.
export interface Point {
  x: number;
  y: number;
}

export interface HeadedPoint extends Point {
  /** Radians, clockwise from the right of the drawing. */
  heading: number;
}

export function movedPoint({ x, y, heading }: HeadedPoint, rightM: number, aheadM = 0): Point {
  return {
    x: x - Math.sin(heading) * rightM + Math.cos(heading) * aheadM,
    y: y + Math.cos(heading) * rightM + Math.sin(heading) * aheadM,
  };
}

/** Lying along the heading. */
export function rectangle(middle: HeadedPoint, widthM: number, lengthM: number): Point[] {
  return [
    movedPoint(middle, -widthM / 2, -lengthM / 2),
    movedPoint(middle, -widthM / 2, lengthM / 2),
    movedPoint(middle, widthM / 2, lengthM / 2),
    movedPoint(middle, widthM / 2, -lengthM / 2),
  ];
}

/** A curve through the points, which closes when the last is the first. */
export function smoothed(points: readonly Point[], stepM = 8): Point[] {
  const isRound = isClosed(points);
  // Beside a long piece a short one takes the bend, so that straights stay straight.
  const directions = points.map((point, i) => {
    const before = points[i - 1] ?? (isRound ? points.at(-2)! : point);
    const after = points[i + 1] ?? (isRound ? points[1]! : point);
    const apartM = Math.hypot(after.x - before.x, after.y - before.y);
    return { x: (after.x - before.x) / apartM, y: (after.y - before.y) / apartM };
  });
  const curve = points.slice(1).flatMap((to, i) => {
    const from = points[i]!;
    const lengthM = Math.hypot(to.x - from.x, to.y - from.y);
    const steps = Math.max(1, Math.ceil(lengthM / stepM));
    return Array.from({ length: steps }, (_, step) => {
      const t = step / steps;
      const blend = (axis: "x" | "y") =>
        (1 + 2 * t) * (1 - t) ** 2 * from[axis] +
        t * t * (3 - 2 * t) * to[axis] +
        t * (1 - t) * lengthM * ((1 - t) * directions[i]![axis] - t * directions[i + 1]![axis]);
      return { x: blend("x"), y: blend("y") };
    });
  });
  return [...curve, points.at(-1)!];
}

/** A ring, or two when the middle line is closed. */
export function bandAround(middle: readonly Point[], widthM: number): Point[][] {
  const isRound = isClosed(middle);
  const edge = (rightM: number) =>
    middle.map((point, i) => {
      const before = middle[i - 1] ?? (isRound ? middle.at(-2)! : point);
      const after = middle[i + 1] ?? (isRound ? middle[1]! : point);
      return movedPoint({ ...point, heading: Math.atan2(after.y - before.y, after.x - before.x) }, rightM);
    });
  const [left, right] = [edge(-widthM / 2), edge(widthM / 2)];
  return isRound ? [left, right] : [[...left, ...right.reverse()]];
}

export function pointsEvery(stepM: number, line: readonly Point[]): HeadedPoint[] {
  const found: HeadedPoint[] = [];
  let toNextM = 0;
  for (const [i, to] of line.slice(1).entries()) {
    const { x, y } = line[i]!;
    const lengthM = Math.hypot(to.x - x, to.y - y);
    const heading = Math.atan2(to.y - y, to.x - x);
    for (; toNextM <= lengthM; toNextM += stepM)
      found.push({ ...movedPoint({ x, y, heading }, 0, toNextM), heading });
    toNextM -= lengthM;
  }
  return found;
}

/** Without those that lie, but for `tolerance`, on the line between their neighbours. */
export function essentialPoints(points: readonly Point[], tolerance: number): Point[] {
  const [from, to] = [points[0]!, points.at(-1)!];
  const length = Math.hypot(to.x - from.x, to.y - from.y);
  let furthest = 0;
  let furthestAway = tolerance;
  for (let i = 1; i < points.length - 1; i++) {
    const { x, y } = points[i]!;
    const away = length
      ? Math.abs((to.x - from.x) * (from.y - y) - (from.x - x) * (to.y - from.y)) / length
      : Math.hypot(x - from.x, y - from.y);
    if (away <= furthestAway) continue;
    furthest = i;
    furthestAway = away;
  }
  if (furthest === 0) return [from, to];
  return [
    ...essentialPoints(points.slice(0, furthest + 1), tolerance).slice(0, -1),
    ...essentialPoints(points.slice(furthest), tolerance),
  ];
}

function isClosed(points: readonly Point[]): boolean {
  const [first, last] = [points[0]!, points.at(-1)!];
  return points.length > 2 && first.x === last.x && first.y === last.y;
}
