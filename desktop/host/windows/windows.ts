// Windows on the operator's desktop. The host says which ones there should be; whoever draws them sees to the rest.

import type { DisplayInfo } from "../../../contract/bridge";

export type Bounds = DisplayInfo["bounds"];

interface WindowPlan {
  /** Tells windows apart. */
  name: string;
  address: string;
}
/** Frameless and transparent, above everything else. */
export interface OverlayPlan extends WindowPlan {
  kind: "overlay";
  /** Real pixels of the desktop. */
  bounds: Bounds;
  /** How many of its own pixels the page has across the window; the display's own scaling without it. */
  pageWidth?: number;
  /** Otherwise clicks go to the game below. */
  takesInput: boolean;
}
/** An ordinary window with a title. */
export interface PanelPlan extends WindowPlan {
  kind: "panel";
  title: string;
}
export type AnyWindowPlan = OverlayPlan | PanelPlan;

export interface Windows {
  /** False where the desktop cannot show any; all else does nothing then. */
  readonly areAvailable: boolean;
  displays(): DisplayInfo[];
  onDisplaysChanged(listener: () => void): void;
  /** The whole set from now on: those that are not in it are closed. */
  show(plans: readonly AnyWindowPlan[]): void;
  /** The operator closed an ordinary window. */
  onClosed(listener: (name: string) => void): void;
  stop(): void;
}

export const NO_WINDOWS: Windows = {
  areAvailable: false,
  displays: () => [],
  onDisplaysChanged() {},
  show() {},
  onClosed() {},
  stop() {},
};

/** What the host and the process that draws the windows say to each other. */
export type ToWindowProcess = { plans: readonly AnyWindowPlan[] };
export type FromWindowProcess = { displays: DisplayInfo[] } | { closed: string } | { unavailable: string };
