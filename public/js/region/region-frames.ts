// The frames in a region's page, one for each of its graphics, and how they make room for one another.

import type { RegionConfigEntry } from "../../../contract/feed";
import { graphicOf, STRIP_HEIGHT } from "../../../contract/graphics";
import {
  BELOW_NAMETAG,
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
  /** Of the name tag: its page has made room for lap times, and stays there until it leaves. */
  isAboveRow?: boolean;
  height: number;
}

type Edge = RegionConfigEntry["alignY"];

/** How a graphic glides aside for another one. */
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

/** The region as its page is drawn. */
export interface Room {
  /** From which its graphics stand on one another. Only notices can stand in the middle, on both sides of the first one. */
  edge: Edge;
  height: number;
}

export function roomIn(region: Region, { alignY, height }: { alignY: Edge; height: number }): Room {
  return { edge: alignY === "center" && region !== "top" ? "bottom" : alignY, height };
}

/** The name tag stands above all others. For one row of lap times below it, it makes room itself. */
const TOPMOST = "nametag";
const MAKES_ROOM_FOR: readonly string[] = Object.values(BELOW_NAMETAG).flat();

/** Graphics that show together stand behind one another, from the region's edge inwards. None moves while it shows, if it can. */
export function setApart(frames: readonly GraphicFrame[], listed: readonly string[], room: Room): void {
  for (const frame of frames) {
    frame.hasPlace &&= listed.includes(frame.item);
    // The operator may have aligned the region to its other edge.
    if (frame.hasPlace) place(frame, frame.inset, room);
  }
  for (const frame of frames) {
    if (frame.hasPlace || !listed.includes(frame.item)) continue;
    if (frame.item !== TOPMOST) {
      if (firstFreeInset(frames, frame.height) + frame.height > room.height) closeUp(frames, room);
      place(frame, firstFreeInset(frames, frame.height), room);
    } else {
      frame.isAboveRow = false;
      place(frame, 0, room);
    }
    frame.hasPlace = true;
  }
  liftTopmost(frames, room);
}

function firstFreeInset(frames: readonly GraphicFrame[], height: number): number {
  let free = 0;
  for (const standing of fromTheEdge(frames)) {
    const isInTheWay = standing.inset < free + height && free < standing.inset + standing.height;
    if (isInTheWay) free = standing.inset + standing.height;
  }
  return free;
}

/** Others have left gaps, none of which is large enough. */
function closeUp(frames: readonly GraphicFrame[], room: Room): void {
  let free = 0;
  for (const frame of fromTheEdge(frames)) {
    place(frame, free, room);
    free += frame.height;
  }
}

export function makeRoomBehind(grown: GraphicFrame, frames: readonly GraphicFrame[], room: Room): void {
  if (!grown.hasPlace) return;
  let free = grown.inset + grown.height;
  for (const frame of fromTheEdge(frames)) {
    if (frame.inset <= grown.inset) continue;
    place(frame, Math.max(free, frame.inset), room);
    free = frame.inset + frame.height;
  }
}

function liftTopmost(frames: readonly GraphicFrame[], room: Room): void {
  const topmost = frames.find(({ item }) => item === TOPMOST);
  if (!topmost?.hasPlace) return;
  const below = fromTheEdge(frames);
  topmost.isAboveRow ||= below.some(({ item }) => MAKES_ROOM_FOR.includes(item));
  const free = Math.max(0, ...below.map(({ inset, height }) => inset + height));
  place(topmost, Math.max(topmost.inset, free - (topmost.isAboveRow ? STRIP_HEIGHT : 0)), room);
}

function fromTheEdge(frames: readonly GraphicFrame[]): GraphicFrame[] {
  return frames
    .filter(({ hasPlace, item }) => hasPlace && item !== TOPMOST)
    .sort((one, other) => one.inset - other.inset);
}

/** One that shows already glides there. */
function place(frame: GraphicFrame, inset: number, room: Room): void {
  const from = topOf(frame, room);
  frame.inset = inset;
  const to = topOf(frame, room);
  frame.element.style.top = to;
  if (frame.hasPlace && from !== to) frame.element.animate({ top: [from, to] }, MAKES_ROOM);
}

function topOf({ inset, height }: GraphicFrame, { edge }: Room): string {
  if (edge !== "center") return `${edge === "bottom" ? -inset : inset}px`;
  const place = inset / height;
  return `${(place % 2 === 0 ? -0.5 * place : 0.5 * (place + 1)) * height}px`;
}
