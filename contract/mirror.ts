// What the host and the page of a mirrored window say to each other. The window shows a page of others.

export type MirrorKind = "browser" | "streamlabs";
export type FrameFormat = "image/webp" | "image/png" | "image/jpeg";

/** How a mirrored outside page is shown in the stream; its pictures follow as binary frames. */
export interface MirrorSettings {
  mirror: MirrorKind;
  width: number;
  height: number;
  scale: number;
  obsScale: number;
  obsOpacity: number;
  frameFormat: FrameFormat;
  held: boolean;
  obsEnabled: boolean;
  capturing: boolean;
  mouse?: MouseUse;
}

/** What the mouse does to the window over the game, where clicks otherwise reach the game. */
export type MouseUse = "usesPage" | "movesWindow";

/**
 * What the operator does in a mirrored page's window over the game. Places are fractions of the picture; `modifiers` adds
 * up Alt (1), Ctrl (2), the system's own key (4) and Shift (8).
 */
export type MirrorInput =
  | {
      kind: "mouse";
      action: "move" | "press" | "release";
      x: number;
      y: number;
      /** 0 left, 1 middle, 2 right. */
      button: number;
      clicks: number;
      modifiers: number;
    }
  | { kind: "wheel"; x: number; y: number; right: number; down: number; modifiers: number }
  | {
      kind: "key";
      action: "press" | "release";
      key: string;
      code: string;
      keyCode: number;
      modifiers: number;
    }
  | { kind: "paste"; text: string }
  /** The window itself, by so many real pixels since the last message. */
  | { kind: "drag"; right: number; down: number };
