// The live feed: greets every page that connects, and hands each one the messages that it reads.

import type { RawData, WebSocket } from "ws";
import type { HostMessageKind, HostMessages } from "../../../contract/feed";
import {
  DEFAULT_TARGET,
  REGION_CLIENTS,
  type Region,
  type RegionClientName,
  type Target,
} from "../../../contract/regions";
import type { Telemetry } from "../../../contract/telemetry";
import type { SocketRoad } from "../server/server";
import { type PagePayloadKind, type PagePayloads, readPageMessage } from "./page-messages";
import { reads } from "./readers";
import { changedFields, pickFields, type TelemetryField, withOneClass } from "./telemetry-changes";

const PING_MS = 5_000;
const KEEP_ALIVE_MS = 10_000;
const LARGEST_PAGE_MESSAGE = 1024 * 1024;

// A page that has this much still to read gets no more of what the next moment replaces anyway.
const BEHIND_BYTES = 128 * 1024;
const LOST_BYTES = 32 * 1024 * 1024;
const REPLACED_BY_THE_NEXT: ReadonlySet<HostMessageKind> = new Set(["LivePositions", "HighlightSnapshot"]);

// Pages refuse a show while their region does not list it, and read cars with the session's drivers in hand.
const GREETED_FIRST: readonly HostMessageKind[] = [
  "OverlaysHiddenState",
  "MiniclipPresentation",
  "RegionConfig",
  "RegionState",
];
const GREETED_LAST: readonly HostMessageKind[] = [
  "SessionInfo",
  "PlaybackModeState",
  "PlaybackSessionInfo",
  "Telemetry",
  "LivePositions",
  "LivePresentationBaseline",
];

/** What a message may depend on. Pages that agree in it get the same text, which is made only once. */
export interface Audience {
  target: Target;
  /** The pages' region shows this class alone. */
  carClassId: number | undefined;
}
export type Compose<Kind extends HostMessageKind> = (audience: Audience) => HostMessages[Kind] | undefined;

export interface Page {
  /** The name it announced, empty until then. */
  readonly client: string;
  readonly target: Target;
}

export interface Feed extends SocketRoad {
  /** To every page that reads the kind. */
  send<Kind extends HostMessageKind>(kind: Kind, compose: Compose<Kind>): void;
  /** The same, and in the greeting of each later page, until the next one of its kind. */
  keep<Kind extends HostMessageKind>(kind: Kind, compose: Compose<Kind>): void;
  /** Sends what changed since the last record, or all of it. */
  sendTelemetry(record: Telemetry, whole: boolean): void;
  on<Kind extends PagePayloadKind>(
    kind: Kind,
    listener: (payload: PagePayloads[Kind], page: Page) => void,
  ): void;
  onGone(listener: (page: Page) => void): void;
  stop(): void;
}

interface Reader {
  client: string;
  target: Target;
  socket: WebSocket;
  unansweredPings: number;
  missedKinds: Set<HostMessageKind>;
  missedFields: Set<TelemetryField>;
}

export interface FeedParts {
  /** The car class that a region's pages are limited to, when they are. */
  classOf(region: Region): number | undefined;
  log(line: string): void;
}

export function createFeed({ classOf, log }: FeedParts): Feed {
  const readers = new Set<Reader>();
  const kept = new Map<HostMessageKind, Compose<HostMessageKind>>();
  const listeners = new Map<PagePayloadKind, ((payload: never, page: Page) => void)[]>();
  const goneListeners: ((page: Page) => void)[] = [];
  const complaints = new Set<string>();
  let telemetry: Telemetry | undefined;

  const pings = setInterval(() => {
    for (const reader of readers) {
      reader.unansweredPings += 1;
      reader.socket.send(textOf("Ping", {}), { binary: false });
    }
  }, PING_MS);

  function accept(socket: WebSocket): void {
    const reader: Reader = {
      client: "",
      target: DEFAULT_TARGET,
      socket,
      unansweredPings: 0,
      missedKinds: new Set(),
      missedFields: new Set(),
    };
    readers.add(reader);
    socket.on("message", (data, isBinary) => receive(reader, data, isBinary));
    socket.on("error", (error) => complainOnce(reader, error.message));
    socket.on("close", () => {
      readers.delete(reader);
      for (const listener of goneListeners) listener(reader);
    });
  }

  function receive(reader: Reader, data: RawData, isBinary: boolean): void {
    reader.unansweredPings = 0;
    const message = isBinary ? undefined : readPageMessage(data.toString());
    if (!message) {
      complainOnce(reader, "a message that is not of the feed");
      return;
    }
    if (message.kind === "ClientReady") {
      Object.assign(reader, message.payload);
      greet(reader);
    } else if (message.kind === "Pong") {
      catchUp(reader);
    } else {
      for (const listener of listeners.get(message.kind) ?? []) listener(message.payload as never, reader);
    }
  }

  function greet(reader: Reader): void {
    deliver(reader, "ServerReady", textOf("ServerReady", { ready: true, keepAliveMs: KEEP_ALIVE_MS }));
    const others = [...kept.keys()].filter(
      (kind) => !GREETED_FIRST.includes(kind) && !GREETED_LAST.includes(kind),
    );
    for (const kind of [...GREETED_FIRST, ...others, ...GREETED_LAST]) greetWith(reader, kind);
  }

  function greetWith(reader: Reader, kind: HostMessageKind): void {
    if (!reads(reader.client, kind)) return;
    if (kind !== "Telemetry") {
      const data = kept.get(kind)?.(audienceOf(reader));
      if (data) deliver(reader, kind, textOf(kind, data));
    } else if (telemetry) {
      const all = fieldsFor(mapClassOf(reader), telemetry, changedFields(undefined, telemetry));
      deliver(reader, kind, textOf(kind, all));
    }
  }

  function send(kind: HostMessageKind, compose: Compose<HostMessageKind>): void {
    const texts = new Map<string, Buffer | undefined>();
    for (const reader of readers) {
      if (!reads(reader.client, kind)) continue;
      const audience = audienceOf(reader);
      const variant = `${audience.target} ${audience.carClassId}`;
      if (!texts.has(variant)) {
        const data = compose(audience);
        texts.set(variant, data && textOf(kind, data));
      }
      const text = texts.get(variant);
      if (text) deliver(reader, kind, text);
    }
  }

  function sendTelemetry(record: Telemetry, whole: boolean): void {
    const changed = changedFields(whole ? undefined : telemetry, record);
    telemetry = record;
    if (changed.length === 0) return;
    const texts = new Map<number | undefined, Buffer>();
    for (const reader of readers) {
      if (!reads(reader.client, "Telemetry")) continue;
      // Pages merge the changes into what they know, so a page that is behind gets all that it missed in one piece.
      if (isBehind(reader) || reader.missedFields.size > 0) {
        for (const field of changed) reader.missedFields.add(field);
        catchUp(reader);
        continue;
      }
      const carClassId = mapClassOf(reader);
      const text = texts.get(carClassId) ?? textOf("Telemetry", fieldsFor(carClassId, record, changed));
      texts.set(carClassId, text);
      deliver(reader, "Telemetry", text);
    }
  }

  function catchUp(reader: Reader): void {
    if (isBehind(reader)) return;
    if (telemetry && reader.missedFields.size > 0) {
      const missed = fieldsFor(mapClassOf(reader), telemetry, reader.missedFields);
      reader.missedFields.clear();
      deliver(reader, "Telemetry", textOf("Telemetry", missed));
    }
    for (const kind of reader.missedKinds) {
      reader.missedKinds.delete(kind);
      greetWith(reader, kind);
    }
  }

  function deliver(reader: Reader, kind: HostMessageKind, text: Buffer): void {
    if (REPLACED_BY_THE_NEXT.has(kind)) {
      if (isBehind(reader)) {
        reader.missedKinds.add(kind);
        return;
      }
      reader.missedKinds.delete(kind);
    }
    if (reader.socket.bufferedAmount > LOST_BYTES) reader.socket.terminate();
    else reader.socket.send(text, { binary: false });
  }

  function audienceOf({ client, target }: Reader): Audience {
    const region = REGION_CLIENTS[client as RegionClientName]?.region;
    return { target, carClassId: region && classOf(region) };
  }

  // The map draws cars from telemetry alone. All others find the class's cars in the positions.
  function mapClassOf(reader: Reader): number | undefined {
    return reader.client === "trackmap" ? audienceOf(reader).carClassId : undefined;
  }

  function complainOnce({ client }: Reader, fault: string): void {
    const complaint = `The page ${JSON.stringify(client)} sent something that was refused: ${fault}`;
    if (complaints.has(complaint) || complaints.size > 100) return;
    complaints.add(complaint);
    log(complaint);
  }

  return {
    maxMessageBytes: LARGEST_PAGE_MESSAGE,
    accept,
    send: (kind, compose) => send(kind, compose as Compose<HostMessageKind>),
    keep(kind, compose) {
      kept.set(kind, compose as Compose<HostMessageKind>);
      send(kind, compose as Compose<HostMessageKind>);
    },
    sendTelemetry,
    on(kind, listener) {
      listeners.set(kind, [...(listeners.get(kind) ?? []), listener]);
    },
    onGone: (listener) => goneListeners.push(listener),
    stop: () => clearInterval(pings),
  };
}

function isBehind({ socket, unansweredPings }: Reader): boolean {
  return socket.bufferedAmount > BEHIND_BYTES || unansweredPings > 1;
}

function fieldsFor(carClassId: number | undefined, record: Telemetry, fields: Iterable<TelemetryField>) {
  return pickFields(carClassId === undefined ? record : withOneClass(record, carClassId), fields);
}

// As bytes, since the socket library would turn a text into bytes again for every page.
function textOf(event: HostMessageKind, data: unknown): Buffer {
  return Buffer.from(JSON.stringify({ event, data }));
}
