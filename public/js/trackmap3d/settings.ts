// The operator's settings, as they come from the control panel.

import { isObject } from "../common/is-object";
import { clamp } from "../scene/numbers";
import type { LateralMode } from "./estimator";
import type { TrackMap } from "./track-map";
import { FORMAT_NAMES, type FollowMode } from "./view";

const FOLLOW_MODES: readonly unknown[] = ["battle", "leader", "camcar"] satisfies FollowMode[];
const LATERAL_MODES: readonly unknown[] = ["steer", "line", "center"] satisfies LateralMode[];

/** Takes what the message speaks of, and leaves everything else as it is. */
export function applySettings(map: TrackMap, settings: unknown): void {
  if (!isObject(settings)) return;
  const { view, cam } = map;
  const has = (name: string) => ![undefined, null, ""].includes(settings[name] as undefined);
  const { visible, zoom, zoomAuto, format, follow, turns, lateral, performance, hourAuto, hour } = settings;

  if (has("visible")) map.show(visible !== false);
  if (has("zoom")) view.zoomFixed = clamp(Number(zoom) || 0, 0, 1);
  if (has("zoomAuto")) {
    if (zoomAuto === true && !view.zoomAuto) view.zoomAutoT = 0;
    view.zoomAuto = zoomAuto === true;
  }
  const speaksOfZoom = has("zoom") || has("zoomAuto");
  if (speaksOfZoom) {
    view.zoomFraction = view.zoomAuto ? map.zoom.autoZoomFraction() : (view.zoomFixed ?? view.zoomFraction);
  }
  if (has("format")) {
    map.setFormat(Object.hasOwn(FORMAT_NAMES, String(format)) ? FORMAT_NAMES[format as "wide"] : "column");
  } else if (speaksOfZoom) map.zoom.keepZoom();

  if (FOLLOW_MODES.includes(follow)) cam.mode = follow as FollowMode;
  if (has("turns")) map.showTurns(turns !== false);
  if (LATERAL_MODES.includes(lateral)) map.race.lateralMode = lateral as LateralMode;
  if (has("performance")) map.setPerformance(String(performance));
  if (has("hourAuto")) view.hourManual = hourAuto !== true;
  if (has("hour") && view.hourManual && Number.isFinite(Number(hour))) map.setHour(Number(hour));
}
