// The frames in a region's page, one for each of its graphics, and how they make room for one another.

import type { RegionConfigEntry } from "../../../contract/feed";
import { graphicOf } from "../../../contract/graphics";
import {
  INFORMATION_KINDS,
  REGION_CLIENTS,
  type Region,
  type RegionClientName,
} from "../../../contract/regions";
import type { GraphicTable } from "./graphics";

interface FramePlan {
  client: RegionClientName;
  /** The graphic's name in the region's lists. */
  item: string;
  address: string;
}

export interface GraphicFrame extends FramePlan {
  element: HTMLIFrameElement;
  /** Its graphic runs. */
  isReady: boolean;
  /** The newest that it has heard of its showing, as text. */
  told: string;
  /** The region shows it, and it has its room there. */
  hasPlace: boolean;
  /** Pixels from the region's edge. */
  inset: number;
  height: number;
}

type Edge = RegionConfigEntry["alignY"];

const MAKES_ROOM = { duration: 366, easing: "cubic-bezier(0.4, 0, 0.2, 1)" };

export function addFrames(stage: HTMLElement, region: Region, graphics: GraphicTable): GraphicFrame[] {
  return planFrames(region, graphics).map((plan) => {
    const element = document.createElement("iframe");
    element.title = plan.item;
    element.src = plan.address;
    stage.append(element);
    return {
      ...plan,
      element,
      isReady: false,
      told: "",
      hasPlace: false,
      inset: 0,
      height: graphicOf(plan.client)?.height ?? 0,
    };
  });
}

/** One frame for each graphic of the region, but one for each kind of notice of the information graphic. */
function planFrames(region: Region, graphics: GraphicTable): FramePlan[] {
  const frames: FramePlan[] = [];
  const add = (client: RegionClientName, item: string, parameters: Record<string, string>) => {
    // The tower answers to two names and must still stand there once.
    if (frames.some((frame) => frame.item === item)) return;
    const query = new URLSearchParams(location.search);
    for (const [name, value] of Object.entries({ item: client, ...parameters })) query.set(name, value);
    frames.push({ client, item, address: `${location.pathname}?${query}` });
  };
  for (const client of Object.keys(REGION_CLIENTS) as RegionClientName[]) {
    if (REGION_CLIENTS[client].region !== region || !graphics[client]) continue;
    if (client === "information") for (const kind of INFORMATION_KINDS) add(client, kind, { kind });
    else add(client, REGION_CLIENTS[client].overlay, {});
  }
  return frames;
}

// ---- Room for several graphics

/**
 * Graphics that show together stand behind one another, from the region's edge inwards. None moves while it shows, unless one before
 * it grows.
 */
export function setApart(frames: readonly GraphicFrame[], listed: readonly string[], edge: Edge): void {
  for (const frame of frames) frame.hasPlace &&= listed.includes(frame.item);
  for (const frame of frames) {
    if (frame.hasPlace || !listed.includes(frame.item)) continue;
    frame.inset = firstFreeInset(frames, frame.height);
    frame.hasPlace = true;
    frame.element.style.top = topOf(frame, edge);
  }
}

function firstFreeInset(frames: readonly GraphicFrame[], height: number): number {
  let free = 0;
  for (const standing of fromTheEdge(frames)) {
    const isInTheWay = standing.inset < free + height && free < standing.inset + standing.height;
    if (isInTheWay) free = standing.inset + standing.height;
  }
  return free;
}

export function makeRoomBehind(grown: GraphicFrame, frames: readonly GraphicFrame[], edge: Edge): void {
  if (!grown.hasPlace) return;
  let free = grown.inset + grown.height;
  for (const frame of fromTheEdge(frames)) {
    if (frame.inset <= grown.inset) continue;
    if (frame.inset < free) {
      const from = topOf(frame, edge);
      frame.inset = free;
      const to = topOf(frame, edge);
      frame.element.style.top = to;
      frame.element.animate({ top: [from, to] }, MAKES_ROOM);
    }
    free = frame.inset + frame.height;
  }
}

function fromTheEdge(frames: readonly GraphicFrame[]): GraphicFrame[] {
  return frames.filter(({ hasPlace }) => hasPlace).sort((one, other) => one.inset - other.inset);
}

function topOf({ inset }: GraphicFrame, edge: Edge): string {
  return `${edge === "bottom" ? -inset : inset}px`;
}
