// Windows on the operator's desktop. The host says which ones there should be; whoever draws them sees to the rest.

import type { DisplayInfo } from "../../../contract/bridge";
import type { PanelText } from "../../../contract/panel-text";

export type Bounds = DisplayInfo["bounds"];

interface WindowPlan {
  /** Tells windows apart. */
  name: string;
  address: string;
}
/** Frameless and transparent, over the game and nothing else. */
export interface GameWindowPlan extends WindowPlan {
  kind: "overGame";
  /** Real pixels of the desktop. */
  bounds: Bounds;
  /** How many of its own pixels the page has across the window; the display's own scaling without it. */
  pageWidth?: number;
  /** Otherwise clicks go to the game below. */
  takesInput: boolean;
  /** Without it the window is kept out of sight. What the operator works with or tries out shows nevertheless. */
  needsGame: boolean;
  /** How often its page has fallen over: each time it is loaded anew. */
  falls?: number;
}
/** An ordinary window with a title. */
export interface PanelPlan extends WindowPlan {
  kind: "panel";
}
export type AnyWindowPlan = GameWindowPlan | PanelPlan;

/** Beside the clock, where a program without any window still has an icon. */
export type TrayChoice = "showPanel" | "quit";
/** In the operator's language. */
export type TrayTexts = Record<TrayChoice, string>;

export interface Windows {
  /** False where the desktop cannot show any, or can't any more; all else does nothing then. */
  readonly areAvailable: boolean;
  /** Why it can't, for the operator. */
  readonly fault?: PanelText | string | undefined;
  displays(): DisplayInfo[];
  onDisplaysChanged(listener: () => void): void;
  /** The whole set from now on: those that are not in it are closed. */
  show(plans: readonly AnyWindowPlan[]): void;
  /** Without the simulator there is nothing that they could lie over. */
  setGameRunning(isRunning: boolean): void;
  showTray(texts: TrayTexts): void;
  onTrayChoice(listener: (choice: TrayChoice) => void): void;
  /** They were there, and won't come back. */
  onGone(listener: (fault: PanelText | string) => void): void;
  /** The operator closed an ordinary window. */
  onClosed(listener: (name: string) => void): void;
  /** Resolves once they are gone. */
  stop(): Promise<void>;
}

export const NO_WINDOWS: Windows = {
  areAvailable: false,
  displays: () => [],
  onDisplaysChanged() {},
  show() {},
  setGameRunning() {},
  showTray() {},
  onTrayChoice() {},
  onGone() {},
  onClosed() {},
  async stop() {},
};

/** What the host and the process that draws the windows say to each other. */
export interface ToWindowProcess {
  plans: readonly AnyWindowPlan[];
  isGameRunning: boolean;
  tray?: TrayTexts | undefined;
}
export type FromWindowProcess =
  | { displays: DisplayInfo[] }
  | { closed: string }
  | { chosen: TrayChoice }
  /** The next window, until it is there. */
  | { isOpening: boolean }
  | { unavailable: PanelText | string };
