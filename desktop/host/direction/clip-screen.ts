// What viewers see of a highlight clip beside the simulator's picture: the card that covers every jump in time, and the graphics
// and the music that go with it.

import type { ReplayedClip } from "../../../contract/feed";
import type { HighlightClip } from "../../../contract/highlights";
import { GRAPHICS_CHANGE_MS } from "./cuts";
import type { Reel } from "./reel";
import type { StingerCard, StingerRoom } from "./stinger-room";

export interface ClipScreen {
  /** What the graphics know of the clip; undefined while they show the live race. */
  readonly clip: ReplayedClip | undefined;
  /** The graphics are told of this one. */
  label(clip: ReplayedClip): void;
  /** Resolves once `wind` has brought the replay there. The card then leaves by itself. */
  cutTo(clip: HighlightClip, card: StingerCard, wind: () => Promise<void>): Promise<void>;
  /** The same for the live race; resolves as the card leaves. */
  cutToLive(wind: () => Promise<void>): Promise<void>;
  /** Over a picture that stays. Resolves as the card begins to leave. */
  announce(card: StingerCard): Promise<void>;
  /** The graphics show the live race again. */
  close(): void;
}

export interface ClipScreenParts {
  stingers: Pick<StingerRoom, "cover" | "settled" | "uncover" | "drop">;
  reel: Reel;
  /** Viewers begin to see a clip. */
  onUncovered(): void;
}

/** Pages draw the new moment beneath the card. */
const DRAWN_AFTER_MS = 50;

export function createClipScreen({ stingers, reel, onUncovered }: ClipScreenParts): ClipScreen {
  let shown: ReplayedClip | undefined;

  /** If the picture doesn't change, the card goes at once. */
  async function beneath(card: StingerCard, changePicture: () => Promise<void>): Promise<number> {
    const cardId = await stingers.cover(card);
    try {
      await changePicture();
    } catch (error) {
      stingers.drop(cardId);
      throw error;
    }
    return cardId;
  }

  return {
    get clip() {
      return shown;
    },
    label(clip) {
      shown = clip;
    },
    async cutTo({ mode }, card, wind) {
      const isOpening = shown === undefined;
      const cardId = await beneath(card, () => {
        // From here on the graphics go with the picture, wherever it is.
        shown ??= {};
        if (mode === "extended") reel.end();
        else if (!reel.isOn) reel.begin(mode);
        return wind();
      });
      reel.showScene();
      void stingers
        .settled(isOpening ? GRAPHICS_CHANGE_MS : DRAWN_AFTER_MS)
        .then(() => stingers.uncover(cardId))
        .then(onUncovered);
    },
    async cutToLive(wind) {
      const cardId = await beneath({ kind: "live" }, wind);
      await stingers.settled(GRAPHICS_CHANGE_MS);
      void stingers.uncover(cardId);
    },
    async announce(card) {
      await stingers.uncover(await stingers.cover(card));
    },
    close() {
      shown = undefined;
      reel.end();
    },
  };
}
