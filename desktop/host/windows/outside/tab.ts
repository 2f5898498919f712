// A tab of the outside browser, and how it is spoken to.

import type { DevToolsResult } from "./devtools";
import type { OutsideBrowser } from "./outside-browser";

type Parameters = Record<string, unknown>;

export interface Tab {
  /** The page as a whole, in what the browser says of its frames. */
  readonly id: string;
  /** Rejects when the page is gone, or does not know what is meant. */
  ask(method: string, parameters?: Parameters): Promise<DevToolsResult>;
  /** For what needs no answer. */
  tell(method: string, parameters?: Parameters): void;
  /** By the browser's own names for what happens. */
  hear(listeners: Readonly<Record<string, (event: DevToolsResult) => unknown>>): void;
  close(): void;
}

/** Empty. A private one keeps nothing when it closes. */
export async function openTab(browser: OutsideBrowser, isPrivate: boolean): Promise<Tab> {
  const { devTools, privateContext } = await browser.running();
  const { targetId } = await devTools.send("Target.createTarget", {
    url: "about:blank",
    newWindow: true,
    ...(isPrivate && { browserContextId: await privateContext() }),
  });
  const { sessionId } = await devTools.send("Target.attachToTarget", { targetId, flatten: true });
  const ask: Tab["ask"] = (method, parameters) => devTools.send(method, parameters, sessionId);

  return {
    id: targetId,
    ask,
    tell: (method, parameters) => void ask(method, parameters).catch(() => {}),
    hear: (listeners) => devTools.listen(sessionId, (method, event) => listeners[method]?.(event)),
    close() {
      devTools.forget(sessionId);
      devTools.send("Target.closeTarget", { targetId }).catch(() => {});
    },
  };
}
