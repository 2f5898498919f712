// The page's hold on the film, which a worker draws: pictures are asked for one at a time, and shown as they come.

import type { FilmOrder, FilmPlan, FilmReport, PictureSize } from "./messages";

type Prepared = Pick<Extract<FilmReport, { type: "prepared" }>, "timing" | "values">;

export interface FilmListeners {
  /** The picture of that moment is on the screen now. */
  onPicture(time: number): void;
  /** Nothing more will come. */
  onFailure(reason: string, isCardLost: boolean): void;
}

export class Film {
  readonly canvas = document.createElement("canvas");
  /** What the last picture took. */
  work = { drawCalls: 0, textures: 0 };
  readonly #worker = new Worker("/podium/film-worker.js", { type: "module" });
  readonly #screen = this.canvas.getContext("bitmaprenderer")!;
  readonly #listeners: FilmListeners;
  #prepared: (made: Prepared) => void = () => {};
  #shown: () => void = () => {};
  #isDrawing = false;
  /** The moment that was asked for meanwhile. */
  #next: number | null = null;

  constructor(listeners: FilmListeners) {
    this.#listeners = listeners;
    this.#worker.addEventListener("message", ({ data }: MessageEvent<FilmReport>) => this.#hear(data));
    this.#worker.addEventListener("error", ({ message }) =>
      listeners.onFailure(message || "The film could not be loaded.", false),
    );
  }

  /** Never resolves for a film that fails: its listener hears of that. */
  prepare(plan: FilmPlan): Promise<Prepared> {
    const prepared = new Promise<Prepared>((resolve) => {
      this.#prepared = resolve;
    });
    const pictures = [...Object.values(plan.flags), ...(plan.seriesLogo ? [plan.seriesLogo] : [])];
    this.#tell({ type: "prepare", plan }, pictures);
    return prepared;
  }

  resize(size: PictureSize): void {
    this.#tell({ type: "resize", size });
  }

  /** Resolves once there is a picture on the screen. */
  show(time: number): Promise<void> {
    const shown = new Promise<void>((resolve) => {
      this.#shown = resolve;
    });
    this.draw(time);
    return shown;
  }

  /** Seconds into the ceremony. While a picture is drawn, only the newest wish is kept. */
  draw(time: number): void {
    if (this.#isDrawing) {
      this.#next = time;
      return;
    }
    this.#isDrawing = true;
    this.#tell({ type: "draw", time });
  }

  end(): void {
    this.#tell({ type: "end" });
  }

  #tell(order: FilmOrder, handedOver: Transferable[] = []): void {
    this.#worker.postMessage(order, handedOver);
  }

  #hear(report: FilmReport): void {
    if (report.type === "prepared") this.#prepared(report);
    else if (report.type === "failed") this.#listeners.onFailure(report.error, report.isCardLost);
    else {
      this.#isDrawing = false;
      this.work = report.work;
      this.#screen.transferFromImageBitmap(report.picture);
      this.#listeners.onPicture(report.time);
      this.#shown();
      const next = this.#next;
      this.#next = null;
      if (next !== null) this.draw(next);
    }
  }
}
