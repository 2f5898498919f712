// Waits until the region shows the map. One that is switched off costs nothing: its 3D library is never even loaded.
import type { RegionVisibility } from "../common/region-page";

document.body.classList.add("tm3d-overlay");
addEventListener("tarvel:region-visibility", startWhenShown);

function startWhenShown(event: Event): void {
  const { detail } = event as CustomEvent<RegionVisibility>;
  if (!detail.active) return;
  removeEventListener("tarvel:region-visibility", startWhenShown);
  import("./main").catch((error) => console.error("The 3D track map could not be loaded:", error));
}
