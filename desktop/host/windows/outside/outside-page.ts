// One page of the outside world: kept to its addresses, photographed while somebody looks, and given up when it hangs.

import { createCamera } from "./camera";
import type { DevToolsResult } from "./devtools";
import type { OutsideBrowser } from "./outside-browser";
import { inputCommand, type PageInput } from "./page-input";

export type PageFault = "blockedAddress" | "loadFailed";

export interface PageSize {
  /** In the page's own pixels. */
  width: number;
  height: number;
  /** Pixels of the picture for each of them. */
  sharpness: number;
}

export interface OutsidePageParts {
  browser: OutsideBrowser;
  address: string;
  size: PageSize;
  /** Keeps nothing when it closes. */
  isPrivate: boolean;
  /** Where the page as a whole may go, beside the rule that it must be on the internet. */
  admits(url: URL): boolean;
  onReady(): void;
  onFault(fault: PageFault): void;
  /** It crashed, or stopped answering. */
  onLost(): void;
  onPicture(picture: Buffer): void;
}

export interface OutsidePage {
  resize(size: PageSize): void;
  reload(): void;
  /** Takes pictures from now on, or no more. */
  photograph(on: boolean): void;
  input(input: PageInput): void;
  /** Runs a script in the page, and rejects when it fails there. */
  run(script: string): Promise<unknown>;
  close(): void;
}

const HEARTBEAT_MS = 5_000;
const HUNG_MS = 20_000;

export async function openOutsidePage(parts: OutsidePageParts): Promise<OutsidePage> {
  const { browser, address, isPrivate, admits } = parts;
  const { devTools, privateContext } = await browser.running();
  const { targetId } = await devTools.send("Target.createTarget", {
    url: "about:blank",
    newWindow: true,
    ...(isPrivate && { browserContextId: await privateContext() }),
  });
  const { sessionId } = await devTools.send("Target.attachToTarget", { targetId, flatten: true });
  const send = (method: string, parameters?: Record<string, unknown>) =>
    devTools.send(method, parameters, sessionId);
  // For what needs no answer. When the page is gone, its heartbeat says so.
  const tell = (method: string, parameters?: Record<string, unknown>) =>
    void send(method, parameters).catch(() => {});

  let { size } = parts;
  let isOpen = true;
  let hasFailed = false;
  let documents = 0;
  let isReady = false;
  let hasDocument = false;
  let isPhotographed = false;

  /** To be said for each new document, which may be drawn by another process, and not before there is one. */
  function photograph(): void {
    if (!hasDocument || !isPhotographed) return;
    camera.start();
    tell("Page.stopScreencast");
    // Only a sign that something moved: its colours are wrong where a page is half transparent.
    tell("Page.startScreencast", { format: "jpeg", quality: 1, maxWidth: 64, maxHeight: 64 });
  }

  /** "404 Not Found" is a page too, but not the one that was asked for. */
  async function answeredStatus(): Promise<number> {
    const expression = 'performance.getEntriesByType("navigation")[0]?.responseStatus ?? 0';
    const { result } = await send("Runtime.evaluate", { expression, returnByValue: true }).catch(() => ({
      result: { value: 0 },
    }));
    return Number(result.value) || 0;
  }

  function lose(): void {
    if (!isOpen) return;
    close();
    parts.onLost();
  }

  function close(): void {
    isOpen = false;
    clearInterval(heartbeat);
    camera.stop();
    devTools.forget(sessionId);
    devTools.send("Target.closeTarget", { targetId }).catch(() => {});
  }

  const heartbeat = setInterval(() => {
    const answered = setTimeout(lose, HUNG_MS);
    send("Runtime.evaluate", { expression: "0" })
      .catch(lose)
      .finally(() => clearTimeout(answered));
  }, HEARTBEAT_MS);

  const EVENTS: Record<string, (event: DevToolsResult) => unknown> = {
    async "Fetch.requestPaused"({ requestId, frameId, request }) {
      const url = new URL(request.url);
      const isWholePage = frameId === targetId;
      if (!isWholePage || (admits(url) && (await browser.mayOpen(url)))) {
        tell("Fetch.continueRequest", { requestId });
        return;
      }
      // The page that asked stays as it was.
      tell("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      if (isOpen) parts.onFault("blockedAddress");
    },
    "Page.frameNavigated"({ frame }) {
      if (frame.parentId) return;
      hasFailed = frame.unreachableUrl !== undefined;
      isReady = false;
      if (hasFailed) parts.onFault("loadFailed");
    },
    async "Page.domContentEventFired"() {
      hasDocument = true;
      photograph();
      const current = ++documents;
      const status = await answeredStatus();
      if (hasFailed || current !== documents || !isOpen) return;
      if (status >= 400) {
        hasFailed = true;
        return parts.onFault("loadFailed");
      }
      isReady = true;
      parts.onReady();
    },
    "Page.screencastFrame"({ sessionId: frameId }) {
      tell("Page.screencastFrameAck", { sessionId: frameId });
      if (isPhotographed) camera.notice();
    },
    // A question would stop the page until somebody answers. Whether it may be left is for the operator to say.
    "Page.javascriptDialogOpening": ({ type }) =>
      tell("Page.handleJavaScriptDialog", { accept: type === "beforeunload" }),
    "Inspector.targetCrashed": lose,
  };
  devTools.listen(sessionId, (method, event) => {
    if (isOpen) EVENTS[method]?.(event);
  });

  const camera = createCamera(async () => {
    const { data } = await send("Page.captureScreenshot", { format: "png", optimizeForSpeed: true });
    return Buffer.from(data, "base64");
  }, parts.onPicture);

  function applySize(): Promise<unknown> {
    const { width, height, sharpness } = size;
    return send("Emulation.setDeviceMetricsOverride", {
      width,
      height,
      deviceScaleFactor: sharpness,
      mobile: false,
    });
  }

  await Promise.all([
    send("Page.enable"),
    send("Inspector.enable"),
    send("Fetch.enable", { patterns: [{ resourceType: "Document" }] }),
    send("Page.setInterceptFileChooserDialog", { enabled: true }),
    send("Emulation.setDefaultBackgroundColorOverride", { color: { r: 0, g: 0, b: 0, a: 0 } }),
    applySize(),
  ]);
  tell("Page.navigate", { url: address });

  return {
    resize(next) {
      size = next;
      applySize().catch(() => {});
    },
    // The operator may have gone on to another page, and then that one is meant.
    reload: () => (isReady ? tell("Page.reload") : tell("Page.navigate", { url: address })),
    photograph(on) {
      isPhotographed = on;
      if (on) return photograph();
      camera.stop();
      tell("Page.stopScreencast");
    },
    input(input) {
      const { method, parameters } = inputCommand(input, size);
      tell(method, parameters);
    },
    async run(expression) {
      const { result, exceptionDetails } = await send("Runtime.evaluate", {
        expression,
        returnByValue: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.text);
      return result.value;
    },
    close,
  };
}
