// Plays the card that covers a change of picture. The host says when it began, so that the game window and the stream show the
// same frame at the same moment, and a page that opens in the middle joins there.

import type { PageMessages, ReplayTransitionState } from "../../../contract/feed";
import { serverTime } from "../common/server-time";
import { createTransitionAudio } from "./audio";
import type { RenderCard } from "./drawing";
import { createLapTransition, LAP_TIMELINE_MS } from "./lap-renderer";
import { createDriverTransition, createLogoTransition } from "./renderer";
import { createSceneCut } from "./scene-cut";
import { loadTypefaces } from "./typefaces";

type Send = (kind: "ReplayTransitionReady", payload: PageMessages["ReplayTransitionReady"]) => unknown;

/** Takes every state that arrives, and nothing when the host is lost. */
type UpdateTransition = (state: ReplayTransitionState | undefined, heardAtMs?: number) => void;

const START_CAPTION = "RACE START";

export function mountReplayTransition(send: Send): UpdateTransition {
  const canvas = document.createElement("canvas");
  canvas.id = "replay-transition";
  canvas.hidden = true;
  document.body.append(canvas);
  // With the graphics card it loses all that the card is made of, and would stand white over the picture.
  canvas.addEventListener("contextlost", () => {
    canvas.hidden = true;
    if (card) send("ReplayTransitionReady", { id: card.id, error: "The graphics card gave up." });
    card = undefined;
  });
  const playSound = createTransitionAudio();

  let current: ReplayTransitionState | undefined;
  /** The page's own clock and the host's at the same moment. */
  let anchor = { pageMs: 0, hostMs: 0 };
  let card: { id: ReplayTransitionState["id"]; render: RenderCard } | undefined;
  let preparing: ReplayTransitionState["id"] | undefined;
  let covering: ReplayTransitionState["id"] | undefined;
  let nextFrame = 0;

  function update(state: ReplayTransitionState | undefined, heardAtMs = performance.now()): void {
    current = state;
    anchor = { pageMs: heardAtMs, hostMs: Number(state?.serverTime) || serverTime() };
    if (state && (state.phase === "prepare" || state.active)) void prepare(state);
    step();
    if (!state || state.phase === "release") {
      card = undefined;
      // A picture of this size is eight megabytes, on a page that stays open for days.
      canvas.width = canvas.height = 1;
    }
    hear(state);
  }

  async function prepare(state: ReplayTransitionState): Promise<void> {
    const { id } = state;
    if (id === preparing || id === card?.id) return;
    preparing = id;
    try {
      const build = await cardOf(state);
      if (current?.id !== id || current.phase === "release") return;
      card = { id, render: build(canvas) };
      // The first frame with something on it takes several times as long as any other, and would come too late.
      card.render(state.holdMs);
      card.render(0);
      send("ReplayTransitionReady", { id });
      step();
    } catch (error) {
      if (current?.id === id) canvas.hidden = true;
      send("ReplayTransitionReady", { id, error: (error as Error).message });
    } finally {
      if (preparing === id) preparing = undefined;
    }
  }

  function step(): void {
    cancelAnimationFrame(nextFrame);
    if (!current?.active) canvas.hidden = true;
    // Where one card takes over from another, the first stays until the second is ready.
    if (!current?.active || card?.id !== current.id) return;
    canvas.hidden = false;
    const { id, kind, phase, durationMs, coversMs, holdMs, enterAt, exitAt } = current;
    const now = anchor.hostMs + performance.now() - anchor.pageMs;
    const isLeaving = phase === "exiting";
    const elapsedMs = isLeaving
      ? Math.min(durationMs, holdMs + Math.max(0, now - exitAt))
      : Math.min(holdMs, Math.max(0, now - enterAt));
    card.render(kind === "lap" ? (elapsedMs * LAP_TIMELINE_MS) / durationMs : elapsedMs);
    if (elapsedMs >= coversMs && covering !== id) {
      covering = id;
      send("ReplayTransitionReady", { id, covers: true });
    }
    if (isLeaving && elapsedMs >= durationMs) {
      canvas.hidden = true;
      hear({ ...current, active: false });
    } else if (isLeaving || elapsedMs < holdMs) nextFrame = requestAnimationFrame(step);
  }

  /** Whatever is wrong with the sound, the picture goes on. */
  function hear(state: ReplayTransitionState | undefined): void {
    try {
      playSound(state);
    } catch (error) {
      console.warn("[replay] Áudio indisponível:", (error as Error).message);
    }
  }

  return update;
}

async function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
  return picture;
}

async function cardOf(state: ReplayTransitionState): Promise<(canvas: HTMLCanvasElement) => RenderCard> {
  if (state.kind === "cut") return createSceneCut;
  const { kind, lap = "", driver = { firstName: "", surname: "" }, imageUrl = "" } = state;
  const typefaces = loadTypefaces(`LAP 0123456789 ${driver.firstName} ${driver.surname}`);
  if (kind === "lap") {
    await typefaces;
    return (canvas) => createLapTransition(canvas, lap);
  }
  const [picture] = await Promise.all([loadPicture(imageUrl), typefaces]);
  if (kind === "driver") return (canvas) => createDriverTransition(canvas, picture, driver);
  return (canvas) => createLogoTransition(canvas, picture, kind === "start" ? START_CAPTION : "");
}
