// What the panel's Director Cut page asks for.

import { isObject } from "../../../public/js/common/is-object";
import { changeSection } from "../configuration/changes";
import type { ConfigurationStore } from "../configuration/store";
import type { Direction } from "../direction/direction";
import { refuse } from "../refusal";
import type { Tracks } from "../server/tracks";
import type { Operations } from "./bridge";

type DirectorOperation =
  | "directorConsole"
  | "directorCommand"
  | "directorAuto"
  | "directorTrack"
  | "setDirectorPlayback"
  | "setDirectorCameraMix";

export interface DirectorOperationParts {
  store: ConfigurationStore;
  tracks: Tracks;
  direction: Pick<Direction, "director">;
}

export function createDirectorOperations({
  store,
  tracks,
  direction,
}: DirectorOperationParts): Pick<Operations, DirectorOperation> {
  const { console, auto } = direction.director;
  const set = (patch: Record<string, unknown>) =>
    store.change((config) => changeSection(config, "director", patch));

  return {
    directorConsole: () => ({ ok: true, ...console.snapshot() }),
    directorCommand: (request) => console.command(isObject(request) ? request : {}),
    directorAuto(request) {
      const { enabled, playback } = isObject(request)
        ? request
        : { enabled: request, playback: store.config.director.playback };
      if (typeof enabled !== "boolean") return refuse("config.invalidValue");
      if (enabled) {
        const answer = auto.start(playback === true);
        if (!answer.ok) return answer;
      } else {
        auto.stop({ code: "director.history.byHand" });
      }
      return { ok: true, auto: auto.state };
    },
    async directorTrack(trackId) {
      const track = await tracks.read(Number(trackId));
      return track ? { ok: true, track } : refuse("director.noTrack");
    },
    setDirectorPlayback: (isOn) => set({ playback: isOn }),
    setDirectorCameraMix: (mix) => set({ cameraMix: mix }),
  };
}
