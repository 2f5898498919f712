// Says below each map's row why the maps stay empty, when the session is on a circuit that they can't show.

import type { HostMessage } from "../../contract/bridge";
import { serverText } from "./configuration";
import { element } from "./dom";
import { api } from "./host";
import { i18n } from "./i18n";
import { $ } from "./page";

const MAPS = ["trackmap", "trackmap3d"];

let problem: HostMessage | null = null;

export function buildMapProblem(): void {
  for (const map of MAPS) {
    const line = element("p", { className: "hint", attributes: { id: `${map}Problem`, role: "status" } });
    $(`#${map}OrderList`)?.after(line);
  }
  api.onMapProblem(showMapProblem);
  i18n.onChange(() => showMapProblem(problem));
}

export function showMapProblem(now: HostMessage | null): void {
  problem = now;
  for (const map of MAPS) {
    const line = $(`#${map}Problem`)!;
    line.hidden = !problem;
    line.textContent = problem ? serverText(problem) : "";
  }
}
