// A page as the streaming software has it, hidden while no scene shows it: Playwright keeps its own pages awake.

import type { Browser } from "playwright-core";

interface StreamSource {
  evaluate(expression: string): Promise<unknown>;
  /** Somebody clicks in it: from then on its browser lets it play sounds. */
  click(): Promise<void>;
  /** No scene shows it any more. */
  sleep(): Promise<void>;
  wake(): Promise<void>;
  close(): Promise<void>;
}

export async function openSource(
  browser: Browser,
  address: string,
  size: { width?: number; height?: number } = {},
): Promise<StreamSource> {
  const session = await browser.newBrowserCDPSession();
  const { browserContextId } = await session.send("Target.createBrowserContext");
  const target = { url: address, browserContextId, ...size };
  const { targetId } = await session.send("Target.createTarget", target);
  const { sessionId } = await session.send("Target.attachToTarget", { targetId });
  let lastId = 0;
  async function run(expression: string, userGesture = false): Promise<unknown> {
    const id = ++lastId;
    const answered = new Promise<string>((resolve) => {
      session.on("Target.receivedMessageFromTarget", ({ message }) => {
        if (JSON.parse(message).id === id) resolve(message);
      });
    });
    const params = { expression, userGesture, returnByValue: true };
    const message = JSON.stringify({ id, method: "Runtime.evaluate", params });
    await session.send("Target.sendMessageToTarget", { sessionId, message });
    return JSON.parse(await answered).result.result.value;
  }
  return {
    evaluate: (expression) => run(expression),
    async click() {
      await run("void 0", true);
    },
    async sleep() {
      const other = await session.send("Target.createTarget", { url: "about:blank", browserContextId });
      await session.send("Target.activateTarget", other);
    },
    async wake() {
      await session.send("Target.activateTarget", { targetId });
    },
    async close() {
      await session.send("Target.disposeBrowserContext", { browserContextId });
    },
  };
}
