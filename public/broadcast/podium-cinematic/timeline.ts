// The ceremony's one clock: eighteen shots in four scenes. The three cars roll in, the winner signs a bottle of champagne, which
// nobody opens, the three sit before a television, and at last they stand on the podium. Picture, cards and anthem all follow
// from this clock, at any moment and in any order.

import { clamp } from "../../js/scene/numbers";
import { DURATION as SCREEN_DURATION } from "../podium-room/screen-timeline";
import { ANTHEM_CUE, EXIT, podiumCardsAt } from "../podium-timeline";

export type BlockId = "cars" | "champagne" | "room" | "podium";

interface BlockPlan {
  id: BlockId;
  /** For people only, like those of the shots. */
  label: string;
  /** The scene's own time when the block begins. */
  sceneOffset: number;
  /** Seconds of the scene in each second of the ceremony. */
  sceneRate: number;
  /** Durations are seconds of the ceremony. */
  shots: readonly (readonly [id: string, label: string, duration: number])[];
}

const PLAN: readonly BlockPlan[] = [
  {
    id: "cars",
    label: "Chegada dos carros",
    sceneOffset: 0.9,
    sceneRate: 1.2,
    shots: [
      ["cars-wide", "Os três carros", 1.1],
      ["cars-board", "Placa 1", 1.5],
    ],
  },
  {
    id: "champagne",
    label: "Champanhe",
    sceneOffset: 0,
    sceneRate: 2.2,
    shots: [
      ["champagne-macro", "Caneta na garrafa", 1.1],
      ["champagne-wide", "Assinatura completa", 1.1],
    ],
  },
  {
    // The television's whole picture show fits into the block.
    id: "room",
    label: "Sala vermelha",
    sceneOffset: 0,
    sceneRate: SCREEN_DURATION / 2.2,
    shots: [
      ["room-profile", "Pilotos no sofá", 0.9],
      ["room-screen", "Nomes na tela", 1.3],
    ],
  },
  {
    id: "podium",
    label: "Hino",
    sceneOffset: 0,
    sceneRate: 1,
    shots: [
      ["crowd-aerial", "Público do alto", 4],
      ["screen-flags", "Telão e bandeiras", 3],
      ["stage-front", "Palco frontal", 4],
      ["winner-medium", "Vencedor", 4.5],
      ["crowd-tele", "Público em tele", 3],
      ["stage-high", "Palco do alto", 4],
      ["trophy", "Troféu", 3],
      ["second-medium", "2º lugar", 3],
      ["third-medium", "3º lugar", 3],
      ["winner-close", "Rosto do vencedor", 5.5],
      ["crowd-flags", "Bandeiras no público", 3.5],
      ["final-wide", "Plano final", 6.5],
    ],
  },
];

export interface Shot {
  /** The camera that films it has the same name. */
  id: string;
  label: string;
  duration: number;
  block: BlockId;
  scene: BlockId;
  start: number;
  end: number;
}

export interface Block {
  id: BlockId;
  label: string;
  sceneOffset: number;
  sceneRate: number;
  start: number;
  end: number;
  duration: number;
}

interface TagWindow {
  kind: "podium" | "anthem";
  start: number;
  end: number;
}

export interface TagState {
  visible: boolean;
  kind: TagWindow["kind"] | null;
  /** On the cards' own axis of time. */
  time: number;
  opacity: number;
}

export interface CinematicFrame {
  time: number;
  index: number;
  shot: Shot;
  block: Block;
  localTime: number;
  /** 0 to 1 through the shot. */
  progress: number;
  blockTime: number;
  sceneTime: number;
  /** Since the anthem began; negative before. */
  podiumTime: number;
  tag: TagState;
}

export const { SHOTS, BLOCKS } = layOut(PLAN);
export const DURATION = SHOTS.at(-1)!.end;
export const ANTHEM_START = BLOCKS.find(({ id }) => id === "podium")!.start;
export const ANTHEM_END = DURATION;
export const TAG_WINDOWS: readonly TagWindow[] = Object.freeze([
  Object.freeze({ kind: "podium", start: ANTHEM_START, end: shotNamed("stage-front").end }),
  Object.freeze({
    kind: "anthem",
    start: shotNamed("winner-medium").start,
    end: shotNamed("crowd-tele").end,
  }),
  Object.freeze({ kind: "podium", start: shotNamed("final-wide").start, end: DURATION }),
]);

/** Without an anthem, its card has no turn. */
export function sequenceAt(time: number, { anthem = true } = {}): CinematicFrame {
  const shown = Number.isFinite(time) ? clamp(time, 0, DURATION) : 0;
  const next = SHOTS.findIndex(({ end }) => end > shown);
  const index = next < 0 ? SHOTS.length - 1 : next;
  const shot = SHOTS[index]!;
  const block = BLOCKS.find(({ id }) => id === shot.block)!;
  const localTime = shown - shot.start;
  const blockTime = shown - block.start;
  return {
    time: shown,
    index,
    shot,
    block,
    localTime,
    blockTime,
    progress: Math.min(1, localTime / shot.duration),
    sceneTime: block.sceneOffset + blockTime * block.sceneRate,
    podiumTime: shown - ANTHEM_START,
    tag: tagAt(shown, anthem),
  };
}

function tagAt(time: number, hasAnthem: boolean): TagState {
  const window = TAG_WINDOWS.find(
    ({ kind, start, end }) => start <= time && time < end && (hasAnthem || kind !== "anthem"),
  );
  if (!window) return { visible: false, kind: null, time: 0, opacity: 0 };
  const { kind, start, end } = window;
  const [since, left] = [time - start, end - time];
  return kind === "anthem"
    ? { visible: true, kind, time: ANTHEM_CUE + since, opacity: clamp(left / EXIT) }
    : { visible: true, kind, time: podiumCardsAt(since, left), opacity: 1 };
}

function layOut(plan: readonly BlockPlan[]): { SHOTS: readonly Shot[]; BLOCKS: readonly Block[] } {
  const shots: Shot[] = [];
  const blocks: Block[] = [];
  let cursor = 0;
  for (const { shots: planned, ...block } of plan) {
    const start = cursor;
    for (const [id, label, duration] of planned) {
      const end = wholeMs(cursor + duration);
      shots.push(
        Object.freeze({ id, label, duration, block: block.id, scene: block.id, start: cursor, end }),
      );
      cursor = end;
    }
    blocks.push(Object.freeze({ ...block, start, end: cursor, duration: wholeMs(cursor - start) }));
  }
  return { SHOTS: Object.freeze(shots), BLOCKS: Object.freeze(blocks) };
}

/** Sums of seconds would otherwise miss the cuts by a hair. */
function wholeMs(seconds: number): number {
  return Math.round(seconds * 1000) / 1000;
}

function shotNamed(id: string): Shot {
  return SHOTS.find((shot) => shot.id === id)!;
}
