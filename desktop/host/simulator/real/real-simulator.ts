// The simulator on this PC. It may start and stop as it likes: whenever it runs, its frames come.

import { FRAME_MS, type Simulator, type SimulatorCommand, type SimulatorListeners } from "../simulator";
import { documentText, eventNumber } from "./document";
import {
  type Header,
  readHeader,
  readNewestRecord,
  readVariables,
  type SharedMemory,
  type Variable,
} from "./memory";
import { readTelemetry } from "./telemetry";
import { type WindowMessage, windowMessages } from "./window-message";

/** What only the operating system can do. */
export interface SimulatorLink {
  /** Undefined while there is no simulator. */
  openMemory(): SharedMemory | undefined;
  post(message: WindowMessage): void;
}

export interface RealSimulatorParts {
  link: SimulatorLink;
  log(line: string): void;
}

const KNOWN_VERSION = 2;
// A simulator that loads something may fall silent for long; one that crashed never says so. Looks are counted, since a PC that sleeps
// stops both.
const GONE_AFTER_LOOKS = 30_000 / FRAME_MS;

export function createRealSimulator(parts: RealSimulatorParts): Simulator {
  return new RealSimulator(parts);
}

class RealSimulator implements Simulator {
  connected = false;
  private timer: ReturnType<typeof setInterval> | undefined;
  private memory: SharedMemory | undefined;
  private tick: number | undefined;
  private looksWithoutNews = 0;

  private documentEdition: number | undefined;
  private variables: ReadonlyMap<string, Variable> = new Map();
  private eventId = 0;
  private connections = 0;
  /** Of the memory of a simulator that runs. */
  private version = KNOWN_VERSION;

  constructor(private readonly parts: RealSimulatorParts) {}

  start(listeners: SimulatorListeners): void {
    this.timer ??= setInterval(() => this.look(listeners), FRAME_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.close();
  }

  send(command: SimulatorCommand): void {
    for (const message of windowMessages(command)) this.parts.link.post(message);
  }

  private look(listeners: SimulatorListeners): void {
    const memory = this.memory ?? this.open();
    const header = memory && readHeader(memory);
    const version = header?.isRunning ? header.version : KNOWN_VERSION;
    if (version !== this.version) this.tellVersion(version, listeners);
    if (!memory) return;
    if (!header?.isRunning || version !== KNOWN_VERSION) {
      this.leave(listeners);
      return;
    }
    const record = readNewestRecord(memory, header);
    if (!record) return;
    if (!this.isNews(record.tick)) {
      if (++this.looksWithoutNews > GONE_AFTER_LOOKS) this.leave(listeners);
      return;
    }

    let sessionText: string | undefined;
    if (header.document.edition !== this.documentEdition) {
      sessionText = this.readDocument(memory, header);
      // It is being written anew. Cars without their drivers are of no use to anybody.
      if (sessionText === undefined) return;
    }
    if (!this.connected) {
      this.connected = true;
      listeners.onConnection(true);
    }
    const telemetry = { ...readTelemetry(record.bytes, this.variables), SessionUniqueID: this.eventId };
    listeners.onFrame(sessionText === undefined ? { telemetry } : { telemetry, sessionText });
  }

  private open(): SharedMemory | undefined {
    this.memory = this.parts.link.openMemory();
    this.looksWithoutNews = 0;
    return this.memory;
  }

  private leave(listeners: SimulatorListeners): void {
    const wasConnected = this.connected;
    this.close();
    if (wasConnected) listeners.onConnection(false);
  }

  private close(): void {
    this.connected = false;
    this.documentEdition = undefined;
    this.memory?.close();
    this.memory = undefined;
  }

  /** Memory outlives a crashed simulator while another program reads it: only steps tell that somebody computes them. */
  private isNews(tick: number): boolean {
    const isNews = this.tick !== undefined && tick !== this.tick;
    this.tick = tick;
    if (isNews) this.looksWithoutNews = 0;
    return isNews;
  }

  private tellVersion(version: number, listeners: SimulatorListeners): void {
    this.version = version;
    const isUnknown = version !== KNOWN_VERSION;
    if (isUnknown)
      this.parts.log(`The simulator's memory has the unknown version ${version}: Tarvel can't read it.`);
    listeners.onUnreadable?.(isUnknown);
  }

  private readDocument(memory: SharedMemory, header: Header): string | undefined {
    const { edition, offset, length } = header.document;
    const text = documentText(memory.copy(offset, length));
    if (readHeader(memory)?.document.edition !== edition) return undefined;
    if (!this.connected) this.connections++;
    this.documentEdition = edition;
    this.eventId = eventNumber(text) || this.connections;
    // Another car brings other variables.
    this.variables = readVariables(memory, header);
    return text;
  }
}
