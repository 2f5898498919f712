// Plays the ceremony in a frame of the podium's graphic, which passes on what the host says. All of it is prepared before anything
// shows, and then every picture, card and note follows from the host's clock.

import type { PodiumState } from "../../contract/feed";
import { ANTHEM_END, ANTHEM_START, DURATION, sequenceAt } from "../broadcast/podium-cinematic/timeline";
import type { PodiumDriver } from "../broadcast/podium-sequence/ceremony";
import { createPodiumTag, type PodiumTag } from "../broadcast/podium-tag";
import { type AnthemTrack, loadAnthemCatalog, resolveAnthem } from "../js/anthem-catalog";
import { PodiumAnthemAudio } from "../js/podium-anthem-audio";
import { loadPicture } from "../js/scene/pictures";
import { breathe } from "../js/scene/slices";
import { Film, type FilmListeners } from "./film";
import { flagsFor } from "./flags";
import type { FilmPlan, PictureSize, PlayerMessage, StateMessage } from "./messages";
import { trackSignature, uppercase } from "./presentation";
import { loadFaces, typefacesOf } from "./typefaces";

const CATALOG = "/podium/anthems/catalog.json";
/** About thirty pictures a second. A display's own pictures come a little early now and then. */
const FRAME_MS = 1000 / 30 - 1;
/** The largest that is drawn. A larger screen stretches it. */
const PICTURE = { width: 1920, height: 1080 };
/** Of the cards' stage, as its style sheet has it. */
const TAG_WIDTH = 1058;
/** The anthem's. */
const VOLUME = 0.6;
/** From left to right on the podium, by place. */
const STEPS = [2, 1, 3];

const viewport = document.querySelector<HTMLElement>("#viewport")!;
const lowerThird = document.querySelector<HTMLElement>("#lower-third")!;
const tagStage = document.querySelector<HTMLElement>("#tag-stage")!;

/** What the host said last, and when. */
let state: PodiumState | undefined;
let heardAt = 0;
let paused = true;
let film: Film | null = null;
let sceneValues: object = {};
/** Of the picture that shows. */
let shownAt: number | null = null;
let tag: PodiumTag | null = null;
let audio: PodiumAnthemAudio | null = null;
let anthemReady = false;
let preparing = false;
let ready = false;
let disposed = false;
let raf = 0;
let lastDraw = Number.NEGATIVE_INFINITY;

const sizes = new ResizeObserver(resize);
sizes.observe(viewport);
addEventListener("message", ({ origin, source, data }: MessageEvent<Partial<StateMessage> | null>) => {
  if (origin !== location.origin || source !== parent || data?.type !== "podium-state" || disposed) return;
  state = data.state ?? undefined;
  heardAt = performance.now();
  paused = !state?.ready || state.paused || data.suspended === true;
  if (!state?.active) dispose();
  else if (preparing) update();
  else void prepare(state, data.audio === true);
});
addEventListener("pagehide", dispose, { once: true });
notify({ type: "podium-child-ready" });

/** Seconds into the ceremony. */
function elapsed(): number {
  const running = paused ? 0 : performance.now() - heardAt;
  return Math.min(DURATION, ((Number(state?.elapsedMs) || 0) + running) / 1000);
}

async function prepare(first: PodiumState, hasAudio: boolean): Promise<void> {
  preparing = true;
  const { eventId } = first;
  const timing: Record<string, number> = {};
  let mark = markerIn(timing);
  try {
    const drivers = (first.drivers ?? []).map(
      (driver): PodiumDriver => ({ ...driver, name: uppercase(driver.name) }),
    );
    const flagDrivers = (first.flagDrivers ?? []).map((driver): PodiumDriver => ({ ...driver }));
    const catalog = await loadAnthemCatalog(undefined, CATALOG);
    mark("catalogMs");
    const flags = await flagsFor([...drivers, ...flagDrivers], catalog);
    const anthem = resolveAnthem(catalog, first.drivers?.[0]);
    mark("flagsMs");
    const event = eventOf(first, drivers, flagDrivers);
    await loadFaces(document.fonts, event);
    mark("fontsMs");
    const seriesLogo = await loadLogo(first.seriesLogo);
    if (disposed) return;

    const carUrls = drivers.map(({ carImage }) => carImage);
    const plan = { event, flags: flags.pictures, seriesLogo, carUrls };
    const prepared = await prepareFilm(plan, (...why) => fail(eventId, timing, ...why));
    if (disposed) return;
    sceneValues = prepared.values;
    Object.assign(timing, prepared.timing);
    mark = markerIn(timing);

    if (hasAudio) {
      await prepareAnthem(anthem?.track);
      mark("anthemMs");
      // The recording has just been copied into the page, which takes long enough by itself.
      await breathe();
      if (disposed) return;
    }
    tag = createPodiumTag(tagStage, {
      drivers: event.drivers,
      anthem: anthemReady && anthem ? { countryName: anthem.country.name } : false,
      flagMarkup: flags.markup,
    });
    mark("tagMs");
    // The page may be on air as soon as the host hears of it.
    await film!.show(elapsed());
    if (disposed) return;
    ready = true;
    notify({ type: "podium-ready", eventId, timing });
    update();
  } catch (error) {
    fail(eventId, timing, (error as Partial<Error>).message || "The ceremony could not be loaded.");
  }
}

/** Notes what each step has taken, for the host's log. */
function markerIn(timing: Record<string, number>): (step: string) => void {
  let markedAt = performance.now();
  return (step) => {
    const now = performance.now();
    timing[step] = Math.round(now - markedAt);
    markedAt = now;
  };
}

function prepareFilm(
  plan: Omit<FilmPlan, "typefaces" | "size">,
  onFailure: FilmListeners["onFailure"],
): ReturnType<Film["prepare"]> {
  film = new Film({ onPicture: showCards, onFailure });
  viewport.prepend(film.canvas);
  return film.prepare({ ...plan, typefaces: typefacesOf(document), size: pictureSize() });
}

async function prepareAnthem(track: AnthemTrack | null | undefined): Promise<void> {
  const recording = new PodiumAnthemAudio({ start: ANTHEM_START, end: ANTHEM_END, volume: VOLUME });
  audio = recording;
  try {
    await recording.prepare(track);
    if (!track) throw new Error("the winner's country has none");
    if (!recording.buffer) return;
    await recording.unlock();
    anthemReady = true;
  } catch (error) {
    console.warn("[podium] The ceremony goes on without an anthem:", (error as Error).message);
  }
}

function eventOf(
  { drivers: given = [], seriesName, track, countryName, date = "", round }: PodiumState,
  drivers: readonly PodiumDriver[],
  flagDrivers: readonly PodiumDriver[],
): FilmPlan["event"] {
  const winner = drivers[0]!;
  return {
    names: drivers.map(({ name }) => name),
    drivers: STEPS.flatMap((rank) => drivers.filter((driver) => driver.rank === rank)),
    seriesName: uppercase(seriesName),
    track: uppercase(track),
    countryName: uppercase(countryName),
    year: /\d{4}/.exec(date)?.[0] ?? "",
    flagDrivers,
    signature: {
      ...winner,
      name: given[0]!.name.trim().split(/\s+/)[0]!,
      track: trackSignature(track),
      date,
      round: round ?? "-",
    },
  };
}

/** Without a logo of its own the series comes under ours. */
async function loadLogo(address: string | undefined): Promise<ImageBitmap | undefined> {
  if (!address) return undefined;
  try {
    return await loadPicture(address).catch(() => paintDrawing(address));
  } catch {
    console.warn(`[podium] Goes on without ${address}: it can't be painted.`);
    return undefined;
  }
}

/** Only image elements read drawings. With photographs they would hold the page up. */
async function paintDrawing(address: string): Promise<ImageBitmap> {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
  return createImageBitmap(picture);
}

function pictureSize(): PictureSize {
  const [width, height] = [viewport.clientWidth, viewport.clientHeight].map((side) => Math.max(1, side)) as [
    number,
    number,
  ];
  return { width, height, pixelRatio: Math.min(1, PICTURE.width / width, PICTURE.height / height) };
}

function resize(): void {
  if (viewport.clientWidth === 0 || viewport.clientHeight === 0) return;
  tagStage.style.transform = `scale(${lowerThird.clientWidth / TAG_WIDTH})`;
  film?.resize(pictureSize());
  if (ready) film?.draw(elapsed());
}

function update(): void {
  if (!ready || disposed) return;
  cancelAnimationFrame(raf);
  raf = 0;
  audio?.setVolume(state?.muted ? 0 : VOLUME);
  audio?.sync({ time: elapsed(), playing: !paused });
  film?.draw(elapsed());
  if (!paused) raf = requestAnimationFrame(tick);
}

function tick(time: number): void {
  raf = 0;
  if (!ready || paused || disposed) return;
  if (time - lastDraw >= FRAME_MS) {
    film?.draw(elapsed());
    lastDraw = time;
  }
  if (elapsed() < DURATION) raf = requestAnimationFrame(tick);
  else audio?.sync({ time: DURATION, playing: false });
}

/** Picture and cards are always of the same moment. */
function showCards(time: number): void {
  if (disposed) return;
  shownAt = time;
  const frame = sequenceAt(time, { anthem: anthemReady });
  lowerThird.style.visibility = frame.tag.visible ? "visible" : "hidden";
  lowerThird.style.opacity = String(frame.tag.opacity);
  tag?.renderAt(frame.tag.time, Math.max(0, frame.podiumTime));
}

/** Nobody waits for the error of a ceremony that was called off. */
function fail(eventId: string, timing: Record<string, number>, error: string, isCardLost = false): void {
  if (disposed) return;
  notify({ type: "podium-ready", eventId, error, isCardLost, timing });
  dispose();
}

function dispose(): void {
  if (disposed) return;
  disposed = true;
  ready = false;
  cancelAnimationFrame(raf);
  raf = 0;
  sizes.disconnect();
  audio?.dispose();
  tag?.dispose();
  film?.end();
  film = audio = tag = null;
}

function notify(message: PlayerMessage): void {
  parent.postMessage(message, location.origin);
}

declare global {
  var __podiumRuntime: () => object;
}

/** For whoever looks at the ceremony in a browser. */
globalThis.__podiumRuntime = () => ({
  ready,
  paused,
  hasRenderer: film !== null,
  activeFrame: raf !== 0,
  time: elapsed(),
  shownAt,
  audio: audio?.diagnostics,
  anthemReady,
  ...(film && { ...sceneValues, ...film.work }),
});
