// Whether this page's graphic may show now: the host decides what each region shows, and every page follows by itself.
import {
  ALWAYS_LISTED_ITEM,
  BLOCKING_ITEMS,
  MINICLIP_GRAPHICS_HIDDEN,
  REGION_CLIENTS,
  REGION_PAGE,
  type RegionClient,
} from "../../../contract/regions";
import { isObject } from "./is-object";

interface RegionShowing {
  /** A sequence that takes the whole picture holds the region. */
  blocked: boolean;
  /** Another graphic has the region. This one waits for it, and comes with its entry instead of halfway. */
  covered: boolean;
  visible: boolean;
  /** The operator called the graphic up by hand. */
  manual: boolean;
}

const BLOCK_STATES: ReadonlySet<unknown> = new Set(BLOCKING_ITEMS.map((item) => `blocked-by-${item}`));

/** How a region's status from the host shows one of its items; nothing when there is no status to read. */
export function regionShowing(status: unknown, item: string): RegionShowing | undefined {
  if (!isObject(status)) return undefined;
  const blocked = BLOCK_STATES.has(status["status"]);
  const switchedOff = isObject(status["enabled"]) && status["enabled"][item] === false;
  const listed = item === ALWAYS_LISTED_ITEM || lists(status["visible"], item);
  const visible = !blocked && !switchedOff && listed;
  return {
    blocked,
    covered: lists(status["covered"], item),
    visible,
    manual: visible && lists(status["manual"], item),
  };
}

/** Hides the page until the host lists its graphic; the result takes each region state the host sends. */
export function installRegionVisibility(client: string): (regionState: unknown) => void {
  if (typeof document === "undefined" || !isRegionClient(client)) return () => {};
  installStyle("overlay-region-style", REGION_STYLE);
  setRegionPending(client);
  changeAtOnceWhileHidden();
  const { region } = REGION_CLIENTS[client];
  const item = itemOfPage(client);
  return (regionState) => {
    const regions = isObject(regionState) ? regionState["regions"] : undefined;
    const showing = regionShowing(isObject(regions) ? regions[region] : undefined, item);
    if (!showing) return;
    const { classList } = document.documentElement;
    classList.remove("overlay-region-pending");
    classList.toggle("overlay-region-hidden", !showing.visible);
    classList.toggle("overlay-region-manual", showing.manual);
  };
}

/** A source that no scene shows wakes up with the present, instead of moving there from what it showed before. */
function changeAtOnceWhileHidden(): void {
  const follow = () => document.documentElement.classList.toggle("is-asleep", document.hidden);
  document.addEventListener("visibilitychange", () => {
    if (document.hidden) follow();
    // Graphics draw what they have missed with the first picture.
    else requestAnimationFrame(() => requestAnimationFrame(follow));
  });
  follow();
}

/** What a region shows is unknown without the host, so its pages show nothing until they hear from it again. */
export function setRegionPending(client: string): void {
  if (isRegionClient(client)) rootClasses()?.add("overlay-region-pending");
}

/** The host's two switches over every page, whatever its region. */
export function installPageSwitches(): void {
  if (typeof document !== "undefined") installStyle("overlay-switch-style", SWITCH_STYLE);
}

export function applyPageSwitch(kind: string, data: unknown, client: string): void {
  const { on, selective } = isObject(data) ? data : {};
  if (kind === "OverlaysHiddenState") rootClasses()?.toggle("overlays-hidden", on === true);
  if (kind === "MiniclipPresentation") {
    // The page around the graphics has the cards that cover the reel's cuts.
    const isAsked = on === true && client !== REGION_PAGE;
    const hidden = isAsked && (selective !== true || MINICLIP_GRAPHICS_HIDDEN.has(client));
    rootClasses()?.toggle("miniclip-hidden", hidden);
  }
}

export function clearPageSwitches(): void {
  rootClasses()?.remove("overlays-hidden", "miniclip-hidden");
}

// Opacity does the hiding, since parts of a graphic may set their own visibility. Hidden graphics keep their layout:
// they measure texts and prepare pictures.
// A graphic is visible from the first moment in which it fades in: else the parts that set their own visibility would stand
// on the footage alone until the next picture has the rest.
const FADE = "160ms";
const hiding = (...classes: string[]) =>
  `${classes.map((name) => `html.${name}`).join(", ")} {
    opacity: 0 !important;
    visibility: hidden;
    transition: opacity ${FADE} ease-out, visibility 0s ${FADE};
  }`;
const REGION_STYLE = `html { transition: opacity ${FADE} ease-out; }
html.is-asleep, html.is-asleep * { transition: none !important; }
${hiding("overlay-region-pending", "overlay-region-hidden")}`;
const SWITCH_STYLE = hiding("overlays-hidden", "miniclip-hidden");

function installStyle(id: string, rules: string): void {
  if (document.getElementById(id)) return;
  const style = document.createElement("style");
  style.id = id;
  style.textContent = rules;
  (document.head ?? document.documentElement).append(style);
}

// Each page of the information graphic shows one kind of notice, and the host lists the kinds.
function itemOfPage(client: keyof typeof REGION_CLIENTS): string {
  const row: RegionClient = REGION_CLIENTS[client];
  if (client !== "information") return row.overlay;
  return new URLSearchParams(location.search).get("kind") ?? row.overlay;
}

function rootClasses(): DOMTokenList | undefined {
  return typeof document === "undefined" ? undefined : document.documentElement.classList;
}

function isRegionClient(client: string): client is keyof typeof REGION_CLIENTS {
  return Object.hasOwn(REGION_CLIENTS, client);
}

function lists(items: unknown, item: string): boolean {
  return Array.isArray(items) && items.includes(item);
}
