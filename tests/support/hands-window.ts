// The window in which somebody has a control panel, and how he presses its buttons.

import { type HostAddress, type OpenedPage, openPanel } from "./host";

/** On a machine that others share. */
export const PATIENCE_MS = 20_000;
/** From one half of a click to the other. */
const PRESS_MS = 60;

interface PanelWindow {
  panel: OpenedPage;
  /** The panel took the host for gone, and refused whatever was done then. */
  hasLostHost: boolean;
}
/** They stay open from one host to the next: to open one takes as long as all that is done in it. */
const openWindows = new Map<string, PanelWindow>();

export async function windowOf(whose: string, host: HostAddress): Promise<PanelWindow> {
  const window = openWindows.get(whose) ?? (await openWindow(host));
  openWindows.set(whose, window);
  await window.panel.goto(host.panelAddress);
  await seeSettings(window.panel);
  window.panel.errors.length = 0;
  window.hasLostHost = false;
  return window;
}

/** Until then a panel that has just been opened shows nothing. */
export async function seeSettings(panel: OpenedPage): Promise<void> {
  await panel.locator("body:not(.starting)").waitFor();
}

async function openWindow(host: HostAddress): Promise<PanelWindow> {
  const panel = await openPanel(host);
  panel.setDefaultTimeout(PATIENCE_MS);
  const window = { panel, hasLostHost: false };
  panel.on("console", (message) => {
    window.hasLostHost ||= message.text().includes("The host is away");
  });
  await panel.addInitScript(holdAnswers);
  return window;
}

declare global {
  interface Window {
    /** What the panel has not heard yet; without it, it hears everything at once. */
    unheard?: (() => void)[] | undefined;
  }
}

/** Runs in the panel's page before its own scripts. */
function holdAnswers(): void {
  window.WebSocket = class extends WebSocket {
    override set onmessage(listen: (message: MessageEvent) => void) {
      this.addEventListener("message", (message) => {
        const isSignOfLife = JSON.parse(message.data).id === 0;
        if (window.unheard && !isSignOfLife) window.unheard.push(() => listen(message));
        else listen(message);
      });
    }
  };
}

/** Whatever the host says from now on is heard later. */
export const stopListening = (panel: OpenedPage) =>
  panel.evaluate(() => {
    window.unheard ??= [];
  });

/** One after the other, as a browser gives them: whoever waits for an answer has done with it before the next news comes. */
export const hearAnswers = (panel: OpenedPage) =>
  panel.evaluate(async () => {
    while (window.unheard?.length) {
      window.unheard.shift()!();
      await new Promise((resolve) => setTimeout(resolve));
    }
    window.unheard = undefined;
  });

/** What the button shows when it is clicked says what the click means. */
export async function press(panel: OpenedPage, selector: string, clickCount = 1): Promise<boolean> {
  const wasPressed = panel.evaluate(
    (pressed) =>
      new Promise<boolean>((resolve) => {
        const look = ({ target }: Event) =>
          resolve((target as Element).closest(pressed)?.getAttribute("aria-pressed") === "true");
        document.addEventListener("click", look, { capture: true, once: true });
      }),
    selector,
  );
  const click = panel.locator(selector).click({ clickCount, delay: PRESS_MS });
  const [answer] = await Promise.all([wasPressed, click]);
  return answer;
}
