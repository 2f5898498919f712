// A browser's sockets for the pages' own client, in a test that has no browser.

import WebSocket from "ws";

/** Nobody reads the others, which are long and many: for the client they are no more than a sign of life. */
const IS_READ =
  /^(Ping|ServerReady|RegionState|InformationDisplay|HighlightSnapshotEnd|SessionRestart|\w+(Show|Preview))$/;
const KIND = /^\{"event":"(\w+)"/;
const LONGEST_KIND = 50;
/** There are two moments of the race a second. */
const DRAWS_SLOWLY_MS = 550;

let isSlow = false;
const connecting = new Set<Promise<void>>();
const connected = new Set<Promise<void>>();

class PageSocket {
  static readonly OPEN = WebSocket.OPEN;
  onopen?: (event: object) => void;
  onmessage?: (event: { data: string }) => void;
  onclose?: (event: { code: number }) => void;
  private readonly socket: WebSocket;

  constructor(address: string) {
    const { origin } = location;
    this.socket = new WebSocket(address, { origin });
    const hear = (bytes: Buffer) => this.onmessage?.({ data: textFor(bytes) });
    this.socket.on("open", () => this.onopen?.({}));
    this.socket.on("message", isSlow ? slowly(hear) : hear);
    this.socket.on("close", (code) => this.onclose?.({ code }));
    // It is closed then.
    this.socket.on("error", () => {});
    const isOver = new Promise<void>((resolve) => this.socket.on("close", resolve));
    const isThere = new Promise<void>((resolve) => this.socket.on("open", resolve));
    during(connecting, Promise.race([isOver, isThere]));
    void isThere.then(() => during(connected, isOver));
  }
  get readyState() {
    return this.socket.readyState;
  }
  send(text: string) {
    this.socket.send(text);
  }
  close(code?: number, reason?: string) {
    this.socket.close(code, reason);
  }
}

function during(list: Set<Promise<void>>, time: Promise<void>): void {
  list.add(time);
  void time.then(() => list.delete(time));
}

const kindOf = (bytes: Buffer) => KIND.exec(bytes.toString("latin1", 0, LONGEST_KIND))?.[1] ?? "";

function textFor(bytes: Buffer): string {
  const kind = kindOf(bytes);
  if (kind === "HighlightSnapshot") return '{"event":"HighlightSnapshot"}';
  return IS_READ.test(kind) ? bytes.toString() : "{}";
}

/** On a PC that has yet to draw one moment when the next one comes. */
function slowly(hear: (bytes: Buffer) => void): (bytes: Buffer) => void {
  const unread: Buffer[] = [];
  let isDrawing = false;
  function readOn(): void {
    while (!isDrawing && unread.length > 0) {
      const bytes = unread.shift()!;
      isDrawing = kindOf(bytes) === "Telemetry";
      hear(bytes);
    }
  }
  function draw(): void {
    isDrawing = false;
    readOn();
    if (isDrawing) setTimeout(draw, DRAWS_SLOWLY_MS);
  }
  return (bytes) => {
    unread.push(bytes);
    if (!isDrawing) draw();
  };
}

/** Whatever is opened from now on is this page, and finds its host there. */
export function openBrowserAt(address: URL | string): void {
  Object.assign(globalThis, { WebSocket: PageSocket, location: new URL(address) });
}

export function slowDown(isNow: boolean): void {
  isSlow = isNow;
}

/** Messages are on their way in the computer's own time. */
export async function arrive(): Promise<void> {
  await Promise.all(connecting);
  for (let turn = 0; turn < 6; turn++) await new Promise(setImmediate);
}

/** All pages have noticed that their host is gone. */
export async function isHostLost(): Promise<void> {
  await Promise.all(connected);
}
