// The map's panel: asks for the circuit once it is known, and says what it shows.

import type { TrackRecord } from "../../../contract/track";
import { setText } from "../../../public/js/common/write";
import { accepted } from "../answers";
import { element } from "../dom";
import { api } from "../host";
import { t } from "../i18n";
import { i18nElement } from "../page";
import { classesOf, clockText, hexColor } from "./console-core";
import { hasSnapshot, type View } from "./console-state";
import { createRowKeeper } from "./rows";
import { createTrackMap } from "./track-map";

type Status = "waiting" | "loading" | "missing" | "shown";

export function createMapPanel(options: { onSelect(carIdx: number): void; isVisible(): boolean }): View {
  const map = createTrackMap(options);
  const mode = element("span", { className: "dc-map-mode" });
  const clock = element("span", { className: "dc-clock" });
  const note = element("p", { className: "dc-note" });
  const classes = element("ul", { className: "dc-classes" });
  const keepClasses = createRowKeeper(classes);
  const mark = (name: string) =>
    i18nElement("span", { className: `dc-mark dc-mark--${name}` }, `director.map.${name}`);
  const panel = element("section", { className: "dc-panel dc-map" }, [
    element("header", { className: "dc-panel-head" }, [i18nElement("h3", {}, "director.map.title")]),
    map.canvas,
    note,
    element("footer", { className: "dc-legend" }, [
      classes,
      mark("selected"),
      mark("hazard"),
      element("p", { className: "dc-map-time" }, [mode, clock]),
    ]),
  ]);

  let asked: number | null | undefined;
  let status: Status = "waiting";

  async function load(trackId: number | null): Promise<void> {
    asked = trackId;
    map.clear();
    status = trackId === null ? "waiting" : "loading";
    if (trackId === null) return;
    try {
      const { track } = await accepted(api.directorTrack(trackId));
      if (asked !== trackId) return;
      if (!map.show(track as TrackRecord)) throw new Error(`track-map-missing: ${trackId}`);
      status = "shown";
    } catch (error) {
      if (asked !== trackId) return;
      console.warn("[director-cut] Track map unavailable:", error);
      status = "missing";
    }
    drawNote();
  }

  function drawNote(): void {
    note.hidden = status === "shown";
    map.canvas.hidden = !note.hidden;
    setText(note, status === "shown" ? "" : t(`director.map.${status}`));
  }

  return {
    element: panel,
    draw(state) {
      const { connected, monitor, replay, drivers, trackId } = state.snapshot;
      const shown = !connected ? "disconnected" : monitor.frozen ? "frozen" : "live";
      panel.dataset["mode"] = shown;
      setText(mode, t(`director.map.${shown}`));
      setText(clock, hasSnapshot(state) ? clockText(monitor.sessionTime) : "--");
      map.canvas.setAttribute("aria-label", t("director.map.title"));
      if (trackId !== asked) load(trackId);
      drawNote();
      map.update(connected ? drivers : [], {
        selected: state.carIdx,
        onCamera: replay.camCarIdx,
        isReplay: replay.onAir,
        hazards: monitor.hazards,
      });
      keepClasses(
        [...classesOf(drivers).values()].map(([first]) => {
          const { carClassId, carClassColor, carClassName, carName } = first!;
          const name = carClassName || carName || t("director.map.class");
          return {
            key: carClassId,
            shows: [carClassColor, name],
            build() {
              const entry = element("li", { text: name });
              entry.style.setProperty("--class", hexColor(carClassColor));
              return entry;
            },
          };
        }),
      );
    },
  };
}
