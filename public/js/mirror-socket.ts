// A mirrored page's connection to the host. It is not the feed's, where its pictures would hold up everybody's news. Few pages have one,
// so that it can try again soon, and needn't spread its attempts.

import { MIRROR_PATH } from "../../contract/feed";
import { isObject } from "./common/is-object";

interface MirrorSocketParts {
  onOpen(): void;
  onPicture(picture: Blob): void;
  onMessage(event: unknown, data: unknown): void;
  onClose(): void;
}

interface MirrorSocket {
  /** Lost while there is no connection. */
  send(event: string, data: object): void;
  /** Final: nothing opens the connection again. */
  close(): void;
}

const FIRST_PAUSE_MS = 300;
const LONGEST_PAUSE_MS = 5000;
const MOST_DOUBLED = 4;

export function openMirrorSocket(parts: MirrorSocketParts): MirrorSocket {
  // Events of any other socket than this one come too late and are ignored.
  let socket: WebSocket | undefined;
  let reconnectTimer: ReturnType<typeof setTimeout> | undefined;
  let attempts = 0;
  let isClosed = false;

  function connect(): void {
    let opened: WebSocket;
    try {
      const scheme = location.protocol === "https:" ? "wss:" : "ws:";
      opened = new WebSocket(`${scheme}//${location.host}${MIRROR_PATH}`);
    } catch {
      scheduleReconnect();
      return;
    }
    socket = opened;
    opened.binaryType = "blob";
    opened.onopen = () => {
      if (socket !== opened) return;
      attempts = 0;
      parts.onOpen();
    };
    opened.onmessage = ({ data }) => {
      if (socket !== opened) return;
      if (data instanceof Blob) parts.onPicture(data);
      else receive(data);
    };
    opened.onerror = () => opened.close();
    opened.onclose = () => {
      if (socket !== opened) return;
      socket = undefined;
      parts.onClose();
      scheduleReconnect();
    };
  }

  function receive(text: string): void {
    let message: unknown;
    try {
      message = JSON.parse(text);
    } catch {
      return;
    }
    if (isObject(message)) parts.onMessage(message["event"], message["data"]);
  }

  function scheduleReconnect(): void {
    if (isClosed || reconnectTimer !== undefined) return;
    const pauseMs = Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** Math.min(attempts, MOST_DOUBLED));
    attempts += 1;
    reconnectTimer = setTimeout(() => {
      reconnectTimer = undefined;
      connect();
    }, pauseMs);
  }

  connect();
  return {
    send(event, data) {
      if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify({ event, data }));
    },
    close() {
      isClosed = true;
      clearTimeout(reconnectTimer);
      socket?.close();
    },
  };
}
