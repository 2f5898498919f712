// Says below the graphics of a region why some stay empty or may be wrong: the maps on a circuit that they can't show, and the tables
// of a season whose file has a fault.

import type { PanelText } from "../../../contract/panel-text";
import { serverText } from "../configuration";
import { element } from "../dom";
import { api } from "../host";
import { i18n } from "../i18n";
import { $ } from "../page";

const AFFECTED = { map: ["trackmap", "trackmap3d"], season: ["fullscreen", "bottom"] };
type Cause = keyof typeof AFFECTED;

const problems: Record<Cause, PanelText | null> = { map: null, season: null };

export function buildRegionProblems(): void {
  for (const region of Object.values(AFFECTED).flat()) {
    const line = element("p", {
      className: "hint region-problem",
      attributes: { id: `${region}Problem`, role: "status" },
    });
    $(`#${region}OrderList`)?.after(line);
  }
  api.onMapProblem((problem) => show("map", problem));
  api.onSeasonProblem((problem) => show("season", problem));
  i18n.onChange(() => {
    show("map", problems.map);
    show("season", problems.season);
  });
}

export async function showRegionProblems(): Promise<void> {
  show("map", await api.getMapProblem().catch(() => null));
  show("season", await api.getSeasonProblem().catch(() => null));
}

function show(cause: Cause, now: PanelText | null): void {
  problems[cause] = now;
  for (const region of AFFECTED[cause]) {
    const line = $(`#${region}Problem`)!;
    line.hidden = !now;
    line.textContent = now ? serverText(now) : "";
  }
}
