// The host's named operations as the panel calls them, carried over one socket that reconnects by itself.

import type {
  BridgeApi,
  BridgeNotice,
  BridgeNotices,
  BridgeReply,
  BridgeRequest,
  NoticeName,
  OperationName,
} from "../../contract/bridge";

export interface Bridge {
  api: BridgeApi;
  /** Told false when the host goes away or stops answering, and true when it is back. */
  onPresence(listener: (isThere: boolean) => void): () => void;
  close(): void;
}

const BEAT_MS = 250;
/** A host that is busy for a moment is not worth a word. */
const SILENT_BEATS = 4;
/** What was asked before this is refused from here on, and must not happen when the host is back. */
const LOST_BEATS = 12;
const FIRST_RETRY_MS = 250;
const LONGEST_RETRY_MS = 2000;
// Longer than anything the host does for the panel, a wheel capture included.
const ANSWER_DEADLINE_MS = 120_000;

interface PendingRequest {
  frame: string;
  resolve(result: unknown): void;
  reject(reason: Error): void;
  deadline: ReturnType<typeof setTimeout>;
}

export function connectBridge(address: string, Socket: typeof WebSocket = WebSocket): Bridge {
  const pending = new Map<number, PendingRequest>();
  const noticeListeners = new Map<NoticeName, Set<(payload: never) => void>>();
  const presenceListeners = new Set<(isThere: boolean) => void>();
  let lastId = 0;
  let failedAttempts = 0;
  let silentBeats = 0;
  let wasThere: boolean | undefined;
  let isClosed = false;
  let socket = open();
  const heartbeat = setInterval(feelPulse, BEAT_MS);

  function open(): WebSocket {
    const opened = new Socket(address);
    opened.onopen = () => {
      failedAttempts = 0;
      silentBeats = 0;
      for (const { frame } of pending.values()) opened.send(frame);
      tellPresence(true);
    };
    opened.onmessage = ({ data }) => receive(JSON.parse(String(data)));
    opened.onclose = lose;
    return opened;
  }

  function lose(): void {
    refusePending();
    if (isClosed) return;
    tellPresence(false);
    const pauseMs = Math.min(FIRST_RETRY_MS * 2 ** failedAttempts++, LONGEST_RETRY_MS);
    setTimeout(() => {
      if (!isClosed) socket = open();
    }, pauseMs);
  }

  function refusePending(): void {
    for (const id of [...pending.keys()]) settle(id, (request) => request.reject(new Error(HOST_IS_AWAY)));
  }

  /**
   * A program that hangs keeps its sockets open. Beats are counted, not milliseconds: a page in the background has few of
   * them, and one that slept has none.
   */
  function feelPulse(): void {
    silentBeats++;
    if (silentBeats === SILENT_BEATS) tellPresence(false);
    if (silentBeats === LOST_BEATS) hangUp();
    else if (socket.readyState === Socket.OPEN) socket.send(SIGN_OF_LIFE);
  }

  /** The host finds the end of this connection right behind what it had not read yet, and leaves that undone. */
  function hangUp(): void {
    // One that is still being made has asked for nothing, and opens as soon as the host is back.
    if (socket.readyState !== Socket.OPEN) {
      refusePending();
      return;
    }
    socket.onmessage = null;
    socket.onclose = null;
    socket.close();
    lose();
  }

  function tellPresence(isThere: boolean): void {
    if (isThere === wasThere) return;
    wasThere = isThere;
    for (const listener of presenceListeners) listener(isThere);
  }

  function receive(message: BridgeReply | BridgeNotice): void {
    silentBeats = 0;
    tellPresence(true);
    if ("notice" in message) {
      for (const listener of [...(noticeListeners.get(message.notice) ?? [])]) {
        listener(message.payload as never);
      }
      return;
    }
    settle(message.id, (request) => {
      if ("failure" in message) request.reject(new Error(message.failure));
      else request.resolve(message.result);
    });
  }

  function settle(id: number, answer: (request: PendingRequest) => void): void {
    const request = pending.get(id);
    if (!request) return;
    pending.delete(id);
    clearTimeout(request.deadline);
    answer(request);
  }

  function request(operation: OperationName, ...values: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // While the first connection is being made its outcome decides. Later on nobody waits for what they pressed.
      if (wasThere === false || socket.readyState > Socket.OPEN) return reject(new Error(HOST_IS_AWAY));
      const id = ++lastId;
      const frame = JSON.stringify({ id, operation, arguments: values } satisfies BridgeRequest);
      const deadline = setTimeout(
        () => settle(id, (late) => late.reject(new Error(`The host did not answer ${operation}`))),
        ANSWER_DEADLINE_MS,
      );
      pending.set(id, { frame, resolve, reject, deadline });
      if (socket.readyState === Socket.OPEN) socket.send(frame);
    });
  }

  function listen<Name extends NoticeName>(name: Name, callback: (payload: BridgeNotices[Name]) => void) {
    const listeners = noticeListeners.get(name) ?? new Set();
    noticeListeners.set(name, listeners);
    listeners.add(callback);
    return () => void listeners.delete(callback);
  }

  const i18n: BridgeApi["i18n"] = {
    get: () => request("i18n.get") as ReturnType<BridgeApi["i18n"]["get"]>,
    set: (setting) => request("i18n.set", setting) as ReturnType<BridgeApi["i18n"]["set"]>,
    onChange: (callback) => listen("i18n.onChange", callback),
  };
  const api = new Proxy({ i18n } as BridgeApi, {
    get(target, name) {
      // Whoever awaits the object itself asks it for "then".
      if (name in target || typeof name === "symbol" || name === "then") return Reflect.get(target, name);
      if (/^on[A-Z]/.test(name)) return (callback: never) => listen(name as NoticeName, callback);
      return (...values: unknown[]) => request(name as OperationName, ...values);
    },
  });

  return {
    api,
    onPresence(listener) {
      presenceListeners.add(listener);
      return () => void presenceListeners.delete(listener);
    },
    close() {
      isClosed = true;
      clearInterval(heartbeat);
      socket.close();
    },
  };
}

const HOST_IS_AWAY = "The host is away";
/** Nobody waits for this answer: whatever comes from the host shows that it is there. */
const SIGN_OF_LIFE = JSON.stringify({
  id: 0,
  operation: "getVersion",
  arguments: [],
} satisfies BridgeRequest);
