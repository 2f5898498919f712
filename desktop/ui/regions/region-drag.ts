// Moving a region over the panel's picture of a monitor: from where the pointer is to where the region's anchor comes to lie.

import { clamp, clampUnit, isGiven, normalizePoint, type Point, type Size } from "../../region-geometry";

export interface DragSession {
  pointerId?: number;
  /** The anchor when the drag began. */
  start: Point;
  /** From the anchor to the pointer, so that the frame does not jump under it. */
  offset: Point;
  limits?: DragLimits;
}
export interface DragLimits {
  minX: number;
  maxX: number;
  minY: number;
  maxY: number;
}

/** What a pointer event and an element's rectangle say, as far as it is read here. */
interface PointerPlace {
  clientX: number;
  clientY: number;
  pointerId?: number;
}
type Rect = { left?: number; top?: number } & Partial<Size>;

export function pointerPoint({ clientX, clientY }: PointerPlace, rect: Rect): Point {
  return {
    x: clampUnit((clientX - (rect.left ?? 0)) / Math.max(1, Number(rect.width) || 1)),
    y: clampUnit((clientY - (rect.top ?? 0)) / Math.max(1, Number(rect.height) || 1)),
  };
}

export function createDragSession(position: unknown, event: PointerPlace, rect: Rect): DragSession {
  const start = normalizePoint(position);
  const pointer = pointerPoint(event, rect);
  return {
    pointerId: event.pointerId,
    start,
    offset: { x: pointer.x - start.x, y: pointer.y - start.y },
  };
}

/** Where the anchor comes to lie; none for a pointer that did not start the drag. */
export function dragPoint(
  session: DragSession | null | undefined,
  event: PointerPlace,
  rect: Rect,
): Point | null {
  if (!session || !isSamePointer(session, event)) return null;
  const pointer = pointerPoint(event, rect);
  return withinLimits({ x: pointer.x - session.offset.x, y: pointer.y - session.offset.y }, session.limits);
}

export function isSamePointer(session: DragSession, event: { pointerId?: number }): boolean {
  return !isGiven(session.pointerId) || !isGiven(event.pointerId) || session.pointerId === event.pointerId;
}

export function withinLimits({ x, y }: Point, limits?: Partial<DragLimits>): Point {
  const limit = (name: keyof DragLimits, otherwise: number) =>
    Number.isFinite(limits?.[name]) ? limits![name]! : otherwise;
  return {
    x: clamp(x, limit("minX", 0), limit("maxX", 1)),
    y: clamp(y, limit("minY", 0), limit("maxY", 1)),
  };
}
