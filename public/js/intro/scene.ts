// Brings the session onto the canvas: gathers what the film needs of it, and draws any moment.

import { type Composition, createComposition } from "../../broadcast/intro/composition";
import type { IntroModel } from "../../broadcast/intro/model";
import { sceneAt } from "../../broadcast/intro/timeline";
import { loadImage } from "../../broadcast/intro/typography";
import { loadTrackGeometry, type TrackGeometry } from "../track-geometry";
import { introPresentationModel } from "./presentation-model";
import type { IntroSessionModel } from "./session-model";
import type { IntroFrame } from "./timeline";

export const INTRO_MAX_PIXELS = 1920 * 1080;
const FALLBACK_LOGO = "/assets/branding/tarvel-logo-light.png";
const OUTLINE_SAMPLES = 520;

type DrawnFrame = Pick<IntroFrame, "sequenceSeconds">;

/** Lives as long as one showing of the film. */
export class IntroScene {
  composition: Composition | null = null;
  contextLost = false;
  /** Milliseconds that each step of the preparation took. */
  readonly timings: Record<string, number> = {};

  private revision = 0;
  private disposed = false;
  private lastFrame: DrawnFrame | null = null;
  private modelKey = "";
  private presentationKey = "";
  private trackKey = "";
  private logoKey: string | null = null;
  private geometryPromise: Promise<TrackGeometry | null> = Promise.resolve(null);
  private logoPromise: Promise<string | null> = Promise.resolve(null);

  constructor(private readonly canvas: HTMLCanvasElement) {
    canvas.addEventListener("webglcontextlost", this.onContextLost);
    canvas.addEventListener("webglcontextrestored", this.onContextRestored);
  }

  get model(): IntroModel | undefined {
    return this.composition?.model;
  }

  /** False when a newer session came meanwhile, or the end. Asked again after a failure, it tries again. */
  async setData(session: IntroSessionModel, flag: string | null = null): Promise<boolean> {
    if (this.disposed) return false;
    const key = JSON.stringify([session, flag]);
    if (key === this.modelKey) return true;
    this.modelKey = key;
    const own = ++this.revision;
    try {
      return await this.bringInLine(session, flag, () => !this.disposed && own === this.revision);
    } catch (error) {
      if (own === this.revision) this.modelKey = "";
      throw error;
    }
  }

  private async bringInLine(
    session: IntroSessionModel,
    flag: string | null,
    isCurrent: () => boolean,
  ): Promise<boolean> {
    let since = performance.now();
    const mark = (step: string) => {
      const now = performance.now();
      this.timings[step] = (this.timings[step] ?? 0) + Math.round(now - since);
      since = now;
    };

    const trackKey = `${session.trackId}:${session.turns}`;
    if (trackKey !== this.trackKey) {
      this.trackKey = trackKey;
      this.geometryPromise = loadOutline(session);
    }
    if (session.seriesLogo !== this.logoKey) {
      this.logoKey = session.seriesLogo;
      this.logoPromise = this.resolveLogo(session.seriesLogo);
    }
    const [geometry, logo] = await Promise.all([this.geometryPromise, this.logoPromise]);
    mark("assetsMs");
    if (!isCurrent()) return false;

    const model = introPresentationModel(session, geometry, { logo, flag });
    const presentationKey = JSON.stringify(model);
    if (!this.composition) {
      const options = { pixelRatio: 1, maxPixels: INTRO_MAX_PIXELS };
      const composition = await createComposition(this.canvas, model, options);
      if (!isCurrent()) {
        composition.dispose();
        return false;
      }
      this.composition = composition;
    } else if (presentationKey !== this.presentationKey) {
      this.presentationKey = "";
      await this.composition.setData(model);
      if (!isCurrent()) return false;
    }
    mark("compositionMs");
    this.presentationKey = presentationKey;
    this.render(this.lastFrame ?? { sequenceSeconds: 0 });
    return true;
  }

  /** The address of a logo that can be shown. */
  async resolveLogo(address: string): Promise<string | null> {
    for (const candidate of new Set([address, FALLBACK_LOGO].filter(Boolean))) {
      const isPicture = await loadImage(candidate).then(
        () => true,
        () => false,
      );
      if (isPicture) return candidate;
    }
    return null;
  }

  render(frame: DrawnFrame): void {
    this.lastFrame = frame;
    if (!this.contextLost) this.composition?.renderAt(frame.sequenceSeconds);
  }

  resize(): void {
    this.composition?.resize();
  }

  snapshot() {
    const { index, part } = sceneAt(this.lastFrame?.sequenceSeconds);
    const trackReady = Boolean(this.model?.track.geometry);
    const { render, memory } = this.composition?.renderer.info ?? {};
    return {
      ready: this.composition !== null,
      phase: part.id,
      globeVisible: index === 1,
      trackReady,
      trackVisible: index === 2 && trackReady,
      contextLost: this.contextLost,
      renderCalls: render?.calls ?? 0,
      memory: memory ? { ...memory } : null,
    };
  }

  dispose(): void {
    this.disposed = true;
    this.revision++;
    this.canvas.removeEventListener("webglcontextlost", this.onContextLost);
    this.canvas.removeEventListener("webglcontextrestored", this.onContextRestored);
    this.composition?.dispose();
    this.composition = null;
  }

  private readonly onContextLost = (event: Event) => {
    // Or the browser would never restore it.
    event.preventDefault();
    this.contextLost = true;
  };

  private readonly onContextRestored = () => {
    this.contextLost = false;
    if (this.lastFrame) this.render(this.lastFrame);
  };
}

async function loadOutline({ trackId, turns }: IntroSessionModel): Promise<TrackGeometry | null> {
  try {
    return await loadTrackGeometry(trackId, { samples: OUTLINE_SAMPLES, turnCount: turns });
  } catch (error) {
    console.warn("[intro] Track geometry unavailable:", (error as Error)?.message ?? error);
    return null;
  }
}
