// One page of the outside world: kept to its addresses, photographed while somebody looks, and given up when it hangs.

import { createCamera } from "./camera";
import type { DevToolsResult } from "./devtools";
import type { OutsideBrowser } from "./outside-browser";
import { inputCommand, type PageInput } from "./page-input";
import { openTab, type Tab } from "./tab";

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
/** One that is silent for so many beats hangs. They are counted, since a PC that sleeps stops both. */
const SILENT_BEATS = 5;

export async function openOutsidePage(parts: OutsidePageParts): Promise<OutsidePage> {
  const { browser, address, admits } = parts;
  const tab = await openTab(browser, parts.isPrivate);
  let { size } = parts;
  let isOpen = true;
  let isPhotographed = false;
  /** How many the tab has shown so far. */
  let documents = 0;
  /** The newest of them is what was asked for, or could not be loaded. */
  let isReady = false;
  let hasFailed = false;

  const stopHeartbeat = feelPulse(tab, lose);
  const camera = createCamera(async () => {
    const sizeBefore = size;
    const { data } = await tab.ask("Page.captureScreenshot", { format: "png", optimizeForSpeed: true });
    // With the picture taken, the browser gives the page back the size that it had before.
    if (size !== sizeBefore) applySize().then(camera.notice, () => {});
    return Buffer.from(data, "base64");
  }, parts.onPicture);

  tab.hear({
    "Fetch.requestPaused": letThroughOrNot,
    "Page.frameNavigated": beginDocument,
    "Page.domContentEventFired": judgeDocument,
    "Page.screencastFrame": noticeChange,
    // A question would stop the page until somebody answers. Whether it may be left is for the operator to say.
    "Page.javascriptDialogOpening": ({ type }) =>
      tab.tell("Page.handleJavaScriptDialog", { accept: type === "beforeunload" }),
    "Inspector.targetCrashed": lose,
  });

  async function letThroughOrNot({ requestId, frameId, request }: DevToolsResult): Promise<void> {
    const url = new URL(request.url);
    const isWholePage = frameId === tab.id;
    if (!isWholePage || (admits(url) && (await browser.mayOpen(url)))) {
      tab.tell("Fetch.continueRequest", { requestId });
      return;
    }
    // The page that asked stays as it was.
    tab.tell("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    if (isOpen) parts.onFault("blockedAddress");
  }

  function beginDocument({ frame }: DevToolsResult): void {
    const isWholePage = !frame.parentId;
    if (!isWholePage) return;
    hasFailed = frame.unreachableUrl !== undefined;
    isReady = false;
    if (hasFailed) parts.onFault("loadFailed");
  }

  async function judgeDocument(): Promise<void> {
    const current = ++documents;
    watchChanges();
    const status = await answeredStatus(tab);
    if (hasFailed || current !== documents || !isOpen) return;
    // "404 Not Found" is a page too, but not the one that was asked for.
    if (status >= 400) {
      hasFailed = true;
      parts.onFault("loadFailed");
      return;
    }
    isReady = true;
    parts.onReady();
  }

  /** To be said for each new document, which may be drawn by another process, and not before there is one. */
  function watchChanges(): void {
    if (documents === 0 || !isPhotographed) return;
    camera.start();
    tab.tell("Page.stopScreencast");
    // Only a sign that something moved: its colours are wrong where a page is half transparent.
    tab.tell("Page.startScreencast", { format: "jpeg", quality: 1, maxWidth: 64, maxHeight: 64 });
  }

  function noticeChange({ sessionId: frameId }: DevToolsResult): void {
    tab.tell("Page.screencastFrameAck", { sessionId: frameId });
    if (isPhotographed) camera.notice();
  }

  function applySize(): Promise<unknown> {
    const { width, height, sharpness } = size;
    return tab.ask("Emulation.setDeviceMetricsOverride", {
      width,
      height,
      deviceScaleFactor: sharpness,
      mobile: false,
    });
  }

  function lose(): void {
    if (!isOpen) return;
    close();
    parts.onLost();
  }

  function close(): void {
    isOpen = false;
    stopHeartbeat();
    camera.stop();
    tab.close();
  }

  await Promise.all([
    tab.ask("Page.enable"),
    tab.ask("Inspector.enable"),
    tab.ask("Fetch.enable", { patterns: [{ resourceType: "Document" }] }),
    tab.ask("Page.setInterceptFileChooserDialog", { enabled: true }),
    tab.ask("Emulation.setDefaultBackgroundColorOverride", { color: { r: 0, g: 0, b: 0, a: 0 } }),
    applySize(),
  ]);
  tab.tell("Page.navigate", { url: address });

  return {
    resize(next) {
      size = next;
      applySize().catch(() => {});
    },
    // The operator may have gone on to another page, and then that one is meant.
    reload: () => (isReady ? tab.tell("Page.reload") : tab.tell("Page.navigate", { url: address })),
    photograph(on) {
      isPhotographed = on;
      if (on) return watchChanges();
      camera.stop();
      tab.tell("Page.stopScreencast");
    },
    input(input) {
      const { method, parameters } = inputCommand(input, size);
      tab.tell(method, parameters);
    },
    async run(expression) {
      const { result, exceptionDetails } = await tab.ask("Runtime.evaluate", {
        expression,
        returnByValue: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.text);
      return result.value;
    },
    close,
  };
}

/** Asks the page again and again for a sign of life. Answers how to stop it. */
function feelPulse(tab: Tab, onLost: () => void): () => void {
  let silentBeats = 0;
  const heartbeat = setInterval(() => {
    if (++silentBeats === SILENT_BEATS) onLost();
    else tab.ask("Runtime.evaluate", { expression: "0" }).then(() => (silentBeats = 0), onLost);
  }, HEARTBEAT_MS);
  return () => clearInterval(heartbeat);
}

/** What the server said to the newest document; 0 where nobody knows. */
async function answeredStatus(tab: Tab): Promise<number> {
  const expression = 'performance.getEntriesByType("navigation")[0]?.responseStatus ?? 0';
  try {
    const { result } = await tab.ask("Runtime.evaluate", { expression, returnByValue: true });
    return Number(result.value) || 0;
  } catch {
    return 0;
  }
}
