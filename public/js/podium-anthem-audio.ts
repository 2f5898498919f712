// The winner's anthem, at the place in it that the ceremony's clock asks for. Once it is scheduled, the sound card keeps time.

import type { AnthemTrack } from "./anthem-catalog";
import { clamp } from "./scene/numbers";

export const ANTHEM_FADE_IN = 1;
export const ANTHEM_FADE_OUT = 1;

type AnthemStatus =
  | "idle"
  | "unavailable"
  | "loading"
  | "ready"
  | "error"
  | "paused"
  | "disabled"
  | "blocked"
  | "ended"
  | "scheduled"
  | "playing";

export interface AnthemOptions {
  /** Seconds of the ceremony between which it may sound. */
  start: number;
  end: number;
  volume?: number;
  contextFactory?(): AudioContext;
  fetcher?(address: string, options: { signal: AbortSignal }): Promise<Response>;
  onStatus?(report: { status: AnthemStatus; message: string }): void;
}

const BLOCKED = "O navegador não permitiu o áudio do hino.";
/** Less than this is not heard, and putting it right would be. */
const DRIFT_S = 0.15;
/** Sound that begins from nothing clicks. */
const SOFT_START_S = 0.025;
const VOLUME_CHANGE_S = 0.025;
/** Where sound is forbidden, the browser never answers. */
const LONGEST_ANSWER_MS = 1000;

export function anthemEnvelope(offset: number, length: number): number {
  if (offset < 0 || offset >= length) return 0;
  return Math.min(1, offset / ANTHEM_FADE_IN, (length - offset) / ANTHEM_FADE_OUT);
}

export class PodiumAnthemAudio {
  readonly start: number;
  readonly end: number;
  volume: number;
  status: AnthemStatus = "idle";
  buffer: AudioBuffer | null = null;
  /** How often the anthem was begun, or begun anew. */
  starts = 0;
  disposed = false;
  readonly #options: Required<Pick<AnthemOptions, "contextFactory" | "fetcher" | "onStatus">>;
  #context: AudioContext | null = null;
  #output: GainNode | null = null;
  #source: AudioBufferSourceNode | null = null;
  #envelope: GainNode | null = null;
  /** The ceremony's time at a moment of the sound card's. */
  #anchor: { time: number; contextTime: number; rate: number } | null = null;
  #track: AnthemTrack | null = null;
  #abort: AbortController | null = null;
  #generation = 0;

  constructor({
    start,
    end,
    volume = 0.6,
    contextFactory = () => new AudioContext(),
    fetcher = (address, options) => fetch(address, options),
    onStatus = () => {},
  }: AnthemOptions) {
    if (!(end > start)) throw new Error("Invalid anthem interval");
    this.start = start;
    this.end = end;
    this.volume = volume;
    this.#options = { contextFactory, fetcher, onStatus };
  }

  ensureContext(): AudioContext {
    if (this.disposed) throw new Error("O hino já foi encerrado.");
    if (!this.#context) {
      this.#context = this.#options.contextFactory();
      this.#output = this.#context.createGain();
      this.#output.gain.value = this.volume;
      this.#output.connect(this.#context.destination);
    }
    return this.#context;
  }

  notify(status: AnthemStatus, message = ""): void {
    this.status = status;
    this.#options.onStatus({ status, message });
  }

  async unlock(): Promise<void> {
    const context = this.ensureContext();
    if (context.state !== "running") {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const patience = new Promise((resolve) => (timer = setTimeout(resolve, LONGEST_ANSWER_MS)));
      await Promise.race([context.resume(), patience]);
      clearTimeout(timer);
    }
    if ((context.state as AudioContextState) !== "running") throw new Error(BLOCKED);
  }

  setVolume(value: unknown): void {
    this.volume = clamp(Number(value) || 0);
    if (!this.#context || !this.#output) return;
    const { gain } = this.#output;
    gain.cancelScheduledValues(this.#context.currentTime);
    gain.setTargetAtTime(this.volume, this.#context.currentTime, VOLUME_CHANGE_S);
  }

  stop(): void {
    this.#anchor = null;
    const [source, envelope] = [this.#source, this.#envelope];
    this.#source = this.#envelope = null;
    if (source) {
      source.onended = null;
      source.stop();
      source.disconnect();
    }
    envelope?.disconnect();
  }

  async prepare(track: AnthemTrack | null | undefined): Promise<void> {
    const own = ++this.#generation;
    const isCurrent = () => own === this.#generation && !this.disposed;
    this.#abort?.abort();
    this.stop();
    this.buffer = null;
    this.#track = track ?? null;
    if (!track) {
      this.notify("unavailable", "Este país não tem hino disponível.");
      return;
    }
    this.notify("loading");
    this.#abort = new AbortController();
    try {
      const response = await this.#options.fetcher(track.src, { signal: this.#abort.signal });
      if (!response.ok) throw new Error(`Não foi possível carregar o hino (${response.status}).`);
      const recording = await response.arrayBuffer();
      if (!isCurrent()) return;
      const buffer = await this.ensureContext().decodeAudioData(recording);
      if (!isCurrent()) return;
      this.buffer = buffer;
      this.notify("ready");
    } catch (error) {
      if (!isCurrent()) return;
      this.notify("error", (error as Error).message);
      throw error;
    }
  }

  /** Whenever the ceremony's clock starts, stops or jumps. */
  sync({
    time,
    playing,
    rate = 1,
    enabled = true,
  }: {
    time: number;
    playing: boolean;
    rate?: number;
    enabled?: boolean;
  }): void {
    if (this.disposed) return;
    if (!playing || !enabled || !this.buffer) {
      this.stop();
      if (this.buffer) this.notify(enabled ? "paused" : "disabled");
      return;
    }
    const context = this.ensureContext();
    if (context.state !== "running") {
      this.stop();
      this.notify("blocked", BLOCKED);
      return;
    }
    const speed = clamp(rate, 0.1, 4);
    if (time >= this.start + this.#length) {
      this.stop();
      this.notify("ended");
      return;
    }
    const expected = this.#anchor?.rate === speed ? this.#timeOf(context) : null;
    if (expected !== null && Math.abs(time - expected) < DRIFT_S) return;
    this.stop();
    this.#schedule(context, this.buffer, time, speed);
    this.notify(time < this.start ? "scheduled" : "playing");
  }

  get diagnostics() {
    const time = this.#context && this.#timeOf(this.#context);
    const offset = time === null ? null : time - this.start;
    const duration = this.#length;
    return {
      status: this.status,
      starts: this.starts,
      active: this.#source !== null && offset !== null && offset >= 0 && offset < duration,
      offset: offset === null ? null : Math.max(0, offset),
      gain: offset === null ? 0 : anthemEnvelope(offset, duration) * this.volume,
      loop: this.#source?.loop ?? false,
      contextState: this.#context?.state ?? "none",
      src: this.#track?.src ?? null,
      duration,
    };
  }

  dispose(): void {
    this.disposed = true;
    this.#generation++;
    this.#abort?.abort();
    this.stop();
    this.buffer = null;
    this.#output?.disconnect();
    void this.#context?.close().catch(() => {});
  }

  /** Of what is heard of the recording. */
  get #length(): number {
    return this.buffer ? Math.min(this.end - this.start, this.buffer.duration) : 0;
  }

  #timeOf({ currentTime }: AudioContext): number | null {
    if (!this.#anchor) return null;
    const { time, contextTime, rate } = this.#anchor;
    return time + (currentTime - contextTime) * rate;
  }

  #schedule(context: AudioContext, buffer: AudioBuffer, time: number, rate: number): void {
    const now = context.currentTime;
    const length = this.#length;
    const offset = Math.max(0, time - this.start);
    const startAt = now + Math.max(0, this.start - time) / rate;
    const stopAt = startAt + (length - offset) / rate;

    const source = context.createBufferSource();
    source.buffer = buffer;
    source.playbackRate.value = rate;
    const envelope = context.createGain();
    source.connect(envelope).connect(this.#output!);

    const { gain } = envelope;
    const joinedAt = Math.min(stopAt, startAt + SOFT_START_S);
    gain.setValueAtTime(0, now);
    gain.setValueAtTime(0, startAt);
    if (offset > 0) gain.linearRampToValueAtTime(anthemEnvelope(offset, length), joinedAt);
    if (offset < ANTHEM_FADE_IN) gain.linearRampToValueAtTime(1, startAt + (ANTHEM_FADE_IN - offset) / rate);
    const fadesAt = stopAt - ANTHEM_FADE_OUT / rate;
    if (fadesAt > startAt + SOFT_START_S) gain.setValueAtTime(1, fadesAt);
    gain.linearRampToValueAtTime(0, stopAt);

    this.#source = source;
    this.#envelope = envelope;
    this.#anchor = { time, contextTime: now, rate };
    this.starts++;
    source.onended = () => {
      if (this.#source !== source) return;
      source.disconnect();
      envelope.disconnect();
      this.#source = this.#envelope = null;
      this.notify("ended");
    };
    source.start(startAt, offset);
    source.stop(stopAt);
  }
}
