// What the panel's Highlights page asks for, but for playing: the moments of the race, and the reel that is cut from them.

import { HIGHLIGHT_MODES } from "../../../contract/highlights";
import type { Highlights } from "../direction/highlights";
import type { Operations } from "./bridge";

type HighlightOperation =
  | "highlightsStatus"
  | "highlightsGetClips"
  | "highlightsGenerate"
  | "highlightsToggleClip"
  | "highlightsUpdateClipCamera"
  | "highlightsReset";

export function createHighlightOperations(highlights: Highlights): Pick<Operations, HighlightOperation> {
  return {
    highlightsStatus: () => ({ ok: true, ...highlights.status() }),
    highlightsGetClips: () => ({ ok: true, mode: highlights.mode, ...highlights.list }),
    highlightsGenerate(wanted) {
      const mode = HIGHLIGHT_MODES.find((known) => known === wanted);
      return mode ? highlights.cut(mode) : { ok: false, code: "config.invalidValue" };
    },
    highlightsToggleClip: (clipId, isIncluded) =>
      typeof isIncluded === "boolean"
        ? highlights.include(String(clipId), isIncluded)
        : { ok: false, code: "config.invalidValue" },
    highlightsUpdateClipCamera: (clipId, groupName) =>
      highlights.chooseCamera(String(clipId), String(groupName)),
    highlightsReset() {
      highlights.clear();
      return { ok: true };
    },
  };
}
