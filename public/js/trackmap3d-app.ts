// The 3D track map's page waits until its region shows the map. One that is switched off costs nothing: its 3D library is never
// even loaded.
import { REGION_VISIBILITY, type RegionVisibility } from "./page/graphic";

declare global {
  /** For scripts beside the map: it stands in its region. One that has a page of its own says nothing here. */
  var trackMap3dOptions: { overlay: true; client: "trackmap3d" };
}
globalThis.trackMap3dOptions = { overlay: true, client: "trackmap3d" };

document.body.classList.add("tm3d-overlay", "source-live");
addEventListener(REGION_VISIBILITY, startWhenShown);

function startWhenShown(event: Event): void {
  const { detail } = event as CustomEvent<RegionVisibility>;
  if (!detail.active) return;
  removeEventListener(REGION_VISIBILITY, startWhenShown);
  import("./trackmap3d/overlay").catch((error) =>
    console.error("The 3D track map could not be loaded:", error),
  );
}
