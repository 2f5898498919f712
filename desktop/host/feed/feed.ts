// The live feed: greets every page that connects, and hands each one the messages that it reads.

import type { Duplex } from "node:stream";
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
import { reads, readsOnlyTime } from "./readers";
import {
  changedFields,
  pickFields,
  type TelemetryField,
  TIME_FIELDS,
  withOneClass,
} from "./telemetry-changes";

const PING_MS = 5_000;
const KEEP_ALIVE_MS = 10_000;
const LARGEST_PAGE_MESSAGE = 1024 * 1024;

// A page that has this much still to read gets no more of what the next moment replaces anyway.
const BEHIND_BYTES = 128 * 1024;
const PACKET_BYTES = 64 * 1024;
const LOST_BYTES = 32 * 1024 * 1024;
const REPLACED_BY_THE_NEXT: ReadonlySet<HostMessageKind> = new Set([
  "LivePositions",
  "HighlightSnapshot",
  "PitstopShow",
]);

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
  /** Tells two pages of the same graphic apart. */
  readonly id: number;
  /** The name it announced, empty until then. */
  readonly client: string;
  /** Of its address, such as "/left.html". */
  readonly path: string;
  readonly target: Target;
  readonly region: Region | undefined;
}

export interface Feed extends SocketRoad {
  /** To every page that reads the kind, or to those of them that are meant. */
  send<Kind extends HostMessageKind>(
    kind: Kind,
    compose: Compose<Kind>,
    isMeant?: (page: Page) => boolean,
  ): void;
  /** Part of every greeting from now on. `refresh` tells the pages that are already there. */
  keep<Kind extends HostMessageKind>(kind: Kind, compose: Compose<Kind>): void;
  /** Sends what is kept under these kinds, where it reads differently from the last time. */
  refresh(...kinds: HostMessageKind[]): void;
  /** Sends what changed since the last record. */
  sendTelemetry(record: Telemetry): void;
  /** Pages forget the session, and learn everything about the new one. */
  startSession(): void;
  /** After pages have forgotten one. */
  onSessionStart(listener: () => void): void;
  /** Resolves once all pages have taken in what they were sent until now, or after `patienceMs`. */
  caughtUp(patienceMs: number): Promise<void>;
  on<Kind extends PagePayloadKind>(
    kind: Kind,
    listener: (payload: PagePayloads[Kind], page: Page) => void,
  ): void;
  /** After the greeting of a page. */
  onGreeted(listener: (page: Page) => void): void;
  onGone(listener: (page: Page) => void): void;
  stop(): void;
}

interface Reader extends Audience {
  id: number;
  client: string;
  path: string;
  region: Region | undefined;
  socket: WebSocket;
  connection: Duplex | undefined;
  unansweredPings: number;
  /** Told when it answers the next time. */
  awaiting: (() => void)[];
  missedKinds: Set<HostMessageKind>;
  missedFields: Set<TelemetryField>;
  /** What it last heard of everything that is kept. */
  heard: Map<HostMessageKind, Buffer>;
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
  const greetedListeners: ((page: Page) => void)[] = [];
  const goneListeners: ((page: Page) => void)[] = [];
  const sessionListeners: (() => void)[] = [];
  const complaints = new Set<string>();
  let telemetry: Telemetry | undefined;
  /** Connections with messages of this very moment. */
  const gathering = new Set<Duplex>();
  let lastId = 0;

  const pings = setInterval(() => {
    const ping = textOf("Ping", {});
    for (const reader of readers) {
      reader.unansweredPings += 1;
      reader.socket.send(ping, { binary: false });
    }
  }, PING_MS);

  function accept(socket: WebSocket, connection?: Duplex): void {
    const reader: Reader = {
      id: ++lastId,
      client: "",
      path: "",
      target: DEFAULT_TARGET,
      region: undefined,
      get carClassId() {
        return this.region && classOf(this.region);
      },
      socket,
      connection,
      unansweredPings: 0,
      awaiting: [],
      missedKinds: new Set(),
      missedFields: new Set(),
      heard: new Map(),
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
      complainOnce(reader, "it is no message of the feed");
      return;
    }
    if (message.kind === "ClientReady") {
      const { client, target, path } = message.payload;
      const region = Object.hasOwn(REGION_CLIENTS, client)
        ? REGION_CLIENTS[client as RegionClientName].region
        : undefined;
      Object.assign(reader, { client, target, path, region });
      greet(reader);
    } else if (message.kind === "Pong") {
      for (const tell of reader.awaiting.splice(0)) tell();
      catchUp(reader);
    } else {
      for (const listener of listeners.get(message.kind) ?? []) listener(message.payload as never, reader);
    }
  }

  function greet(reader: Reader): void {
    reader.heard.clear();
    deliver(reader, "ServerReady", textOf("ServerReady", { ready: true, keepAliveMs: KEEP_ALIVE_MS }));
    const others = [...kept.keys()].filter(
      (kind) => !GREETED_FIRST.includes(kind) && !GREETED_LAST.includes(kind),
    );
    for (const kind of [...GREETED_FIRST, ...others, ...GREETED_LAST]) greetWith(reader, kind);
    for (const listener of greetedListeners) listener(reader);
  }

  function greetWith(reader: Reader, kind: HostMessageKind): void {
    if (!reads(reader.client, kind)) return;
    if (kind === "Telemetry") {
      const all = telemetry && telemetryText(reader, telemetry, changedFields(undefined, telemetry));
      if (all) deliver(reader, kind, all);
      return;
    }
    const data = kept.get(kind)?.(reader);
    if (data) tellNews(reader, kind, textOf(kind, data));
  }

  function send(
    kind: HostMessageKind,
    compose: Compose<HostMessageKind>,
    isMeant: (page: Page) => boolean = () => true,
    tell = deliver,
  ): void {
    const texts = new Map<string, Buffer | undefined>();
    const textsOfData = new Map<object, Buffer>();
    for (const reader of readers) {
      if (!reads(reader.client, kind) || !isMeant(reader)) continue;
      const audience = `${reader.target} ${reader.carClassId}`;
      if (!texts.has(audience)) {
        const data = compose(reader);
        // Both targets often get the very same record.
        const text = data && (textsOfData.get(data) ?? textOf(kind, data));
        if (text) textsOfData.set(data, text);
        texts.set(audience, text);
      }
      const text = texts.get(audience);
      if (text) tell(reader, kind, text);
    }
  }

  function refresh(...kinds: HostMessageKind[]): void {
    for (const kind of kinds) {
      const compose = kept.get(kind);
      if (compose) send(kind, compose, undefined, tellNews);
    }
  }

  function tellNews(reader: Reader, kind: HostMessageKind, text: Buffer): void {
    if (reader.heard.get(kind)?.equals(text)) return;
    reader.heard.set(kind, text);
    deliver(reader, kind, text);
  }

  /** What is kept under this kind is no longer the last that the page has heard of it. */
  function tellOnce(reader: Reader, kind: HostMessageKind, text: Buffer): void {
    reader.heard.delete(kind);
    deliver(reader, kind, text);
  }

  function sendTelemetry(record: Telemetry): void {
    const changed = changedFields(telemetry, record);
    telemetry = record;
    if (changed.length === 0) return;
    const texts = new Map<string, Buffer | undefined>();
    for (const reader of readers) {
      if (!reads(reader.client, "Telemetry")) continue;
      // Pages merge the changes into what they know, so a page that is behind gets all that it missed in one piece.
      if (isBehind(reader) || reader.missedFields.size > 0) {
        for (const field of changed) reader.missedFields.add(field);
        catchUp(reader);
        continue;
      }
      const view = `${readsOnlyTime(reader.client)} ${mapClassOf(reader)}`;
      if (!texts.has(view)) texts.set(view, telemetryText(reader, record, changed));
      const text = texts.get(view);
      if (text) deliver(reader, "Telemetry", text);
    }
  }

  /** A page reads one message after the other, and so it answers a ping once it has read all before it. */
  async function caughtUp(patienceMs: number): Promise<void> {
    const ping = textOf("Ping", {});
    const awake = [...readers].filter((reader) => !isBehind(reader));
    const answers = awake.map((reader) => new Promise<void>((resolve) => reader.awaiting.push(resolve)));
    for (const { socket } of awake) socket.send(ping, { binary: false });
    const patience = new Promise<void>((resolve) => setTimeout(resolve, patienceMs));
    await Promise.race([Promise.all(answers), patience]);
  }

  function startSession(): void {
    telemetry = undefined;
    for (const { heard } of readers) heard.clear();
    send("SessionRestart", () => ({}));
    refresh("SessionInfo");
    for (const listener of sessionListeners) listener();
  }

  function catchUp(reader: Reader): void {
    if (isBehind(reader)) return;
    if (telemetry && reader.missedFields.size > 0) {
      const missed = telemetryText(reader, telemetry, [...reader.missedFields]);
      reader.missedFields.clear();
      if (missed) deliver(reader, "Telemetry", missed);
    }
    // It may fall behind again on the way, and miss some of them once more.
    const missed = [...reader.missedKinds];
    reader.missedKinds.clear();
    for (const kind of missed) greetWith(reader, kind);
  }

  function deliver(reader: Reader, kind: HostMessageKind, text: Buffer): void {
    if (REPLACED_BY_THE_NEXT.has(kind)) {
      if (isBehind(reader)) {
        reader.missedKinds.add(kind);
        reader.heard.delete(kind);
        return;
      }
      reader.missedKinds.delete(kind);
    }
    if (reader.socket.bufferedAmount > LOST_BYTES) reader.socket.terminate();
    else {
      gather(reader.connection);
      reader.socket.send(text, { binary: false });
      // What waits here must not count as what the page has still to read.
      if (reader.connection && reader.connection.writableLength > PACKET_BYTES) release(reader.connection);
    }
  }

  /** One frame of the race makes several messages for each page. Sent one by one, they would take most of the time. */
  function gather(connection: Duplex | undefined): void {
    if (!connection || gathering.has(connection)) return;
    if (gathering.size === 0) queueMicrotask(sendGathered);
    gathering.add(connection);
    connection.cork();
  }

  function release(connection: Duplex): void {
    if (gathering.delete(connection)) connection.uncork();
  }

  function sendGathered(): void {
    for (const connection of gathering) release(connection);
  }

  function complainOnce({ client }: Reader, fault: string): void {
    const complaint = `Refused a message of the page ${JSON.stringify(client)}: ${fault}.`;
    if (complaints.has(complaint) || complaints.size > 100) return;
    complaints.add(complaint);
    log(complaint);
  }

  return {
    maxMessageBytes: LARGEST_PAGE_MESSAGE,
    accept,
    send: (kind, compose, isMeant) => send(kind, compose as Compose<HostMessageKind>, isMeant, tellOnce),
    keep: (kind, compose) => kept.set(kind, compose as Compose<HostMessageKind>),
    refresh,
    sendTelemetry,
    startSession,
    caughtUp,
    on(kind, listener) {
      listeners.set(kind, [...(listeners.get(kind) ?? []), listener]);
    },
    onGreeted: (listener) => greetedListeners.push(listener),
    onGone: (listener) => goneListeners.push(listener),
    onSessionStart: (listener) => sessionListeners.push(listener),
    stop: () => clearInterval(pings),
  };
}

function isBehind({ socket, unansweredPings }: Reader): boolean {
  return socket.bufferedAmount > BEHIND_BYTES || unansweredPings > 1;
}

// The map draws cars from telemetry alone. All others find the class's cars in the positions.
function mapClassOf({ client, carClassId }: Reader): number | undefined {
  return client === "trackmap" ? carClassId : undefined;
}

function telemetryText(reader: Reader, record: Telemetry, fields: TelemetryField[]): Buffer | undefined {
  const read = readsOnlyTime(reader.client) ? fields.filter((field) => TIME_FIELDS.has(field)) : fields;
  if (read.length === 0) return undefined;
  const mapClassId = mapClassOf(reader);
  const seen = mapClassId === undefined ? record : withOneClass(record, mapClassId);
  return textOf("Telemetry", pickFields(seen, read));
}

// As bytes, since the socket library would turn a text into bytes again for every page.
function textOf(event: HostMessageKind, data: unknown): Buffer {
  return Buffer.from(JSON.stringify({ event, data }));
}
