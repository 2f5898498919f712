// A page's one connection to the host. It announces the page, keeps itself alive, comes back by itself, hides the page
// while the host wants it hidden, and hands on everything else.
import { DEFAULT_PORT, FEED_PATH, type HostMessages, type PageMessages } from "../../contract/feed";
import { DEFAULT_TARGET } from "../../contract/regions";
import { isObject } from "./common/is-object";
import {
  applyPageSwitch,
  clearPageSwitches,
  installPageSwitches,
  installRegionVisibility,
  setRegionPending,
} from "./common/region-visibility";

export { MINICLIP_GRAPHICS_HIDDEN, REGION_CLIENTS } from "../../contract/regions";
export { installRegionVisibility, isObject };

/** What a page hears: the host's messages, and the loss of the connection to it. */
export interface FeedEvents extends HostMessages {
  Disconnected: { ts: number; transport: true; code?: number; reason?: string };
}
export type FeedEventKind = keyof FeedEvents;
/** Kind and payload together, so that a test of the kind tells what the payload is. */
export type FeedEventArguments = {
  [Kind in FeedEventKind]: [kind: Kind, payload: FeedEvents[Kind]];
}[FeedEventKind];

export interface FeedOptions {
  /** The name under which the page announces itself; by default the body's `data-overlay`, else the page's path. */
  client?: string;
  onEvent?: (...event: FeedEventArguments) => void;
  onOpen?: () => void;
  onClose?: (event: CloseEvent) => void;
  onReady?: (ready: { ready: boolean; keepAliveMs?: number }) => void;
}

export interface FeedClient {
  /** True when the message was written to an open socket. A retained one is sent again after every reconnection. */
  send<Kind extends keyof PageMessages>(
    kind: Kind,
    payload?: PageMessages[Kind],
    options?: { retain?: boolean },
  ): boolean;
  setOverlayActive(active: unknown): boolean;
  clearRetained(kind: keyof PageMessages): void;
  reconnect(): void;
  isOpen(): boolean;
  /** The host has taken note of the page. */
  isReady(): boolean;
  /** Milliseconds since the epoch; 0 before the first connection. */
  lastMessageAt(): number;
  /** Final: nothing opens the connection again. */
  close(): void;
}

const KEEP_ALIVE_MS = 10_000;
const SILENT_KEEP_ALIVES = 2.5;
const SILENT_CLOSE_CODE = 4000;

// The page's log lines go out over whichever connection was opened last.
let activeSocket: WebSocket | undefined;

export function connectWS(options: FeedOptions = {}): FeedClient {
  const client = options.client || document.body?.dataset["overlay"] || location.pathname;
  const retained = new Map<string, unknown>();
  // Events of any other socket than this one come too late and are ignored.
  let socket: WebSocket | undefined;
  let closedByPage = false;
  let ready = false;
  let lastMessageAt = 0;
  let attempts = 0;
  let reconnectTimer: ReturnType<typeof setTimeout> | undefined;
  let keepAliveTimer: ReturnType<typeof setInterval> | undefined;

  const raise = (kind: string, payload: unknown) =>
    safeCall(options.onEvent as ((kind: string, payload: unknown) => void) | undefined, kind, payload);
  const isOpen = () => socket?.readyState === WebSocket.OPEN;
  const write = (kind: string, payload: unknown) => writeMessage(socket, kind, payload);
  const sendPong = () => write("Pong", { data: { ts: Date.now(), client } });

  function open(): void {
    if (closedByPage) return;
    ready = false;
    let opened: WebSocket;
    try {
      opened = new WebSocket(socketUrl());
    } catch {
      scheduleReconnect();
      return;
    }
    socket = activeSocket = opened;
    const whileCurrent =
      <Event>(handle: (event: Event) => void) =>
      (event: Event) => {
        if (socket === opened) handle(event);
      };
    opened.onopen = whileCurrent(announce);
    opened.onmessage = whileCurrent(receive);
    opened.onclose = whileCurrent(lose);
  }

  function announce(): void {
    attempts = 0;
    lastMessageAt = Date.now();
    const target = new URLSearchParams(location.search).get("target") ?? DEFAULT_TARGET;
    write("ClientReady", { data: { client, target, path: location.pathname } });
    keepAlive(KEEP_ALIVE_MS);
    for (const [kind, payload] of retained) write(kind, payload);
    safeCall(options.onOpen);
  }

  function keepAlive(askedMs: unknown): void {
    clearInterval(keepAliveTimer);
    const periodMs = Math.min(30_000, Math.max(5000, Number(askedMs) || KEEP_ALIVE_MS));
    keepAliveTimer = setInterval(() => {
      if (Date.now() - lastMessageAt > SILENT_KEEP_ALIVES * periodMs) giveUpSilentSocket();
      else sendPong();
    }, periodMs);
  }

  function receive(event: MessageEvent): void {
    lastMessageAt = Date.now();
    const message = parseFrame(event.data);
    for (const { kind, payload } of normalizeMessage(message)) {
      if (kind === "Ping") {
        sendPong();
        return;
      }
      if (kind === "ServerReady") welcome((message as { data?: unknown }).data);
      if (kind === "RegionState") showInRegion(payload);
      applyPageSwitch(kind, payload, client);
      raise(kind, payload);
    }
  }

  function welcome(data: unknown): void {
    const answer = isObject(data) ? data : {};
    ready = answer["ready"] !== false;
    if (answer["keepAliveMs"]) keepAlive(answer["keepAliveMs"]);
    safeCall(options.onReady, (data ?? { ready: true }) as { ready: boolean });
  }

  function lose(event: CloseEvent): void {
    forgetSocket();
    clearPageSwitches();
    raise("Disconnected", { ts: Date.now(), transport: true, code: Number(event.code) || 0 });
    setRegionPending(client);
    safeCall(options.onClose, event);
    scheduleReconnect();
  }

  function giveUpSilentSocket(): void {
    closeQuietly(forgetSocket(), SILENT_CLOSE_CODE, "no message from the host");
    raise("Disconnected", { ts: Date.now(), transport: true, reason: "the host fell silent" });
    scheduleReconnect();
  }

  function forgetSocket(): WebSocket | undefined {
    const forgotten = socket;
    socket = undefined;
    ready = false;
    clearInterval(keepAliveTimer);
    if (activeSocket === forgotten) activeSocket = undefined;
    return forgotten;
  }

  function scheduleReconnect(): void {
    // On hearing of the loss, the page may have closed the connection for good or opened it anew.
    if (closedByPage || socket || reconnectTimer !== undefined) return;
    const delayMs = Math.min(5000, 500 * 2 ** Math.min(attempts, 4));
    attempts += 1;
    // Fifty pages that lost the same host must not all knock at the same moment.
    reconnectTimer = setTimeout(
      () => {
        reconnectTimer = undefined;
        open();
      },
      Math.round(delayMs * (0.85 + Math.random() * 0.3)),
    );
  }

  function cancelReconnect(): void {
    clearTimeout(reconnectTimer);
    reconnectTimer = undefined;
  }

  const showInRegion = installRegionVisibility(client);
  installPageSwitches();
  open();

  const feed: FeedClient = {
    send(kind, payload, { retain = false } = {}) {
      const sent = payload === undefined ? {} : payload;
      if (retain) retained.set(kind, sent);
      return write(kind, sent);
    },
    setOverlayActive: (active) => feed.send("OverlayActivity", { active: active === true }, { retain: true }),
    clearRetained: (kind) => void retained.delete(kind),
    reconnect() {
      if (closedByPage) return;
      cancelReconnect();
      closeQuietly(forgetSocket());
      open();
    },
    isOpen,
    isReady: () => ready,
    lastMessageAt: () => lastMessageAt,
    close() {
      closedByPage = true;
      cancelReconnect();
      closeQuietly(forgetSocket());
    },
  };
  return feed;
}

/** One line in the host's log; lost while there is no connection. */
export function wsLog(text: unknown): void {
  try {
    writeMessage(activeSocket, "ClientLog", { msg: String(text) });
  } catch {
    // Not every value can be made a text, and a log line is never worth an error.
  }
}

export function normalizeMessage(message: unknown): { kind: string; payload: unknown }[] {
  if (!isObject(message) || typeof message["event"] !== "string" || message["event"] === "") return [];
  return [{ kind: message["event"], payload: message["data"] ?? {} }];
}

export function socketUrl(): string {
  const scheme = location.protocol === "https:" ? "wss:" : "ws:";
  return `${scheme}//${location.hostname || "127.0.0.1"}:${location.port || DEFAULT_PORT}${FEED_PATH}`;
}

function parseFrame(frame: unknown): unknown {
  try {
    return JSON.parse((frame as string) || "{}");
  } catch {
    return undefined;
  }
}

function writeMessage(socket: WebSocket | undefined, kind: string, payload: unknown): boolean {
  if (socket?.readyState !== WebSocket.OPEN) return false;
  try {
    socket.send(JSON.stringify({ event: kind, ...(isObject(payload) ? payload : { data: payload }) }));
    return true;
  } catch {
    return false;
  }
}

function closeQuietly(socket: WebSocket | undefined, code?: number, reason?: string): void {
  try {
    socket?.close(code, reason);
  } catch {
    // A socket that never opened may refuse; it is forgotten either way.
  }
}

function safeCall<Arguments extends unknown[]>(
  callback: ((...given: Arguments) => void) | undefined,
  ...given: Arguments
): void {
  if (typeof callback !== "function") return;
  try {
    callback(...given);
  } catch (error) {
    console.error("[overlay-ws] callback failed", error);
  }
}
