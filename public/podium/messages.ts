// What the podium's graphic, the player in its frame and the film behind that tell each other.

import type { PodiumPrepared, PodiumState } from "../../contract/feed";
import type { CeremonyEvent } from "../broadcast/podium-sequence/ceremony";

export interface StateMessage {
  type: "podium-state";
  state: PodiumState | null;
  /** The region doesn't show the podium now. */
  suspended: boolean;
  /** The anthem may play. */
  audio: boolean;
}

export type PlayerMessage =
  | { type: "podium-child-ready" }
  /**
   * The preparation has ended; with an error, or one that came later, there is nothing to show. `isCardLost`: there is no graphics card for
   * it, or no longer.
   */
  | {
      type: "podium-ready";
      eventId: string;
      timing: PodiumPrepared["timing"];
      error?: string;
      isCardLost?: boolean;
    };

/** As the page's style sheets name it, to be known in the worker as well. */
export interface Typeface {
  family: string;
  source: string;
  descriptors: FontFaceDescriptors;
}

export interface PictureSize {
  /** In CSS pixels. */
  width: number;
  height: number;
  pixelRatio: number;
}

export interface FilmPlan {
  event: Omit<CeremonyEvent, "flagMaps">;
  /** By country code. */
  flags: Readonly<Record<string, ImageBitmap>>;
  /** In finishing order. */
  carUrls: readonly (string | undefined)[];
  seriesLogo?: ImageBitmap;
  typefaces: readonly Typeface[];
  size: PictureSize;
}

export type FilmOrder =
  | { type: "prepare"; plan: FilmPlan }
  | { type: "resize"; size: PictureSize }
  /** Seconds into the ceremony. Each is answered with a picture. */
  | { type: "draw"; time: number }
  | { type: "end" };

export type FilmReport =
  | { type: "prepared"; timing: Record<string, number>; values: object }
  | { type: "picture"; time: number; picture: ImageBitmap; work: { drawCalls: number; textures: number } }
  | { type: "failed"; error: string; isCardLost: boolean };
