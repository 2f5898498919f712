// What the panel's Highlights page asks for, but for playing: the moments of the race, and the reel that is cut from them.

import { HIGHLIGHT_MODES } from "../../../contract/highlights";
import type { Highlights } from "../direction/highlights";
import type { Scan } from "../direction/scan";
import type { Operations } from "./bridge";

type HighlightOperation =
  | "highlightsStatus"
  | "highlightsScanReplay"
  | "highlightsCancelScan"
  | "highlightsGetEvents"
  | "highlightsStartRecording"
  | "highlightsStopRecording"
  | "highlightsGetClips"
  | "highlightsGenerate"
  | "highlightsToggleClip"
  | "highlightsUpdateClipCamera"
  | "highlightsReset";

export function createHighlightOperations(
  highlights: Highlights,
  scan: Scan,
): Pick<Operations, HighlightOperation> {
  return {
    highlightsStatus: () => ({ ok: true, ...highlights.status(), ...scan.status() }),
    highlightsScanReplay: (speed) => scan.begin(Number(speed)),
    async highlightsCancelScan() {
      await scan.cancel();
      return { ok: true };
    },
    highlightsGetEvents: () => ({ ok: true, events: highlights.moments }),
    // Every race is recorded, from its green flag on.
    highlightsStartRecording: () => ({ ok: true }),
    highlightsStopRecording: () => ({ ok: false, code: "notAvailable" }),
    highlightsGetClips: () => ({ ok: true, mode: highlights.mode, ...highlights.list }),
    highlightsGenerate(wanted) {
      const mode = HIGHLIGHT_MODES.find((known) => known === wanted);
      if (!mode) return { ok: false, code: "config.invalidValue" };
      return scan.isRunning ? { ok: false, code: "highlights.scanning" } : highlights.cut(mode);
    },
    highlightsToggleClip: (clipId, isIncluded) =>
      typeof isIncluded === "boolean"
        ? highlights.include(String(clipId), isIncluded)
        : { ok: false, code: "config.invalidValue" },
    highlightsUpdateClipCamera: (clipId, groupName) =>
      highlights.chooseCamera(String(clipId), String(groupName)),
    async highlightsReset() {
      await scan.cancel();
      highlights.clear();
      return { ok: true };
    },
  };
}
