// The list of clips: what each shows, whom, and from which camera.

import { CLIP_EVENT_TYPES, type HighlightClip } from "../../../contract/highlights";
import { writeRunningDigits } from "../../../public/js/common/running-digits";
import {
  clipParticipants,
  filterClips,
  isFlashMode,
  participantLabel,
  typeCategory,
} from "../../highlight-player-core";
import { serverText } from "../configuration";
import { element } from "../dom";
import { t } from "../i18n";
import { $ } from "../page";
import type { PageState } from "./page-state";
import { hlCount, hlFmtTime, secondsText } from "./texts";

interface ClipActions {
  play(clip: HighlightClip): void;
  include(clip: HighlightClip, box: HTMLInputElement): void;
  changeCamera(clip: HighlightClip, list: HTMLSelectElement): void;
}

const COLUMNS = 8;

export function hlRenderTable(state: PageState, actions: ClipActions): void {
  const body = $<HTMLTableSectionElement>("#hlEventsBody");
  if (!body) return;
  const focused = document.activeElement as HTMLElement | null;
  const place = body.contains(focused) && focused?.dataset["clipId"];
  const pages = $("#pages");
  const scrolled = pages?.scrollTop ?? 0;

  // Two hundred clips with twenty cameras each: copies are made sooner than elements.
  const cameras = new DocumentFragment();
  for (const { GroupName } of state.cameraGroups) {
    cameras.append(element("option", { value: GroupName, text: GroupName }));
  }
  const shown = filterClips(state.clips, { type: state.typeFilter, driver: state.pilotFilter });
  body.replaceChildren(
    ...(shown.length === 0 && state.clips.length > 0
      ? [element("tr", {}, cell(t("highlights.filter.noMatch"), { colspan: COLUMNS }))]
      : shown.map((clip) => row(clip, cameraList(clip, state, cameras, actions), actions))),
  );
  const count = $("#hlFilterCount")!;
  count.textContent = hlCount("highlights.filter.count", state.clips.length, { shown: shown.length });

  pages?.scrollTo(0, scrolled);
  if (!place) return;
  const control = `.${focused!.className.split(" ")[0]}[data-clip-id="${CSS.escape(place)}"]`;
  body.querySelector<HTMLElement>(control)?.focus({ preventScroll: true });
}

function row(clip: HighlightClip, cameras: HTMLSelectElement, actions: ClipActions): HTMLElement {
  const dataset = { clipId: clip.id };
  const play = element(
    "button",
    {
      className: "hl-play-cell",
      type: "button",
      title: t("highlights.table.play"),
      dataset,
      attributes: { "aria-label": nameFor(clip, "play") },
    },
    element("i", { className: "hl-icon hl-icon--play", attributes: { "aria-hidden": true } }),
  );
  play.addEventListener("click", () => actions.play(clip));

  const include = element("input", {
    className: "hl-toggle",
    type: "checkbox",
    checked: clip.included,
    dataset,
    attributes: { "aria-label": nameFor(clip, "include") },
  });
  include.addEventListener("change", () => actions.include(clip, include));

  const participants = clipParticipants(clip);
  const driver = participants.find(({ role }) => role === "subject") ?? participants[0];
  return element(
    "tr",
    {
      className: clip.included ? "" : "excluded",
      title: clipTitle(clip),
      dataset,
    },
    [
      cell(play),
      cell(
        element("span", { className: `hl-type-badge ${badge(clip)}`, text: t(hlEventTypeKey(clip.type)) }),
      ),
      figures(hlFmtTime(clip.sessionTime)),
      cell(driver ? participantLabel(driver, t) : "--"),
      cell(clip.events[0]?.position ?? "--"),
      cell(cameras),
      figures(secondsText(clip.duration)),
      cell(include),
    ],
  );
}

const clipTitle = (clip: HighlightClip) => serverText(clip.description ?? clip.label);

/** Without the clip's own, a screen reader would read the same two hundred times. */
const nameFor = (clip: HighlightClip, control: "play" | "include" | "camera") =>
  `${t(`highlights.table.${control}`)}: ${clipTitle(clip)}`;

const cell = (content: Node | string | number, attributes = {}) => element("td", { attributes }, content);

function figures(text: string): HTMLElement {
  const made = element("td");
  writeRunningDigits(made, text);
  return made;
}

function badge(clip: HighlightClip): string {
  const category = typeCategory(clip);
  return category !== "YELLOW" && isKnown(category) ? category : "OTHER";
}

export function hlEventTypeKey(type: unknown): string {
  const category = typeCategory(String(type ?? ""));
  return `highlights.eventType.${isKnown(category) ? category : "UNKNOWN"}`;
}

const isKnown = (category: string) => CLIP_EVENT_TYPES.some((type) => type === category);

function cameraList(
  clip: HighlightClip,
  state: PageState,
  cameras: DocumentFragment,
  actions: ClipActions,
): HTMLSelectElement {
  const list = element("select", {
    className: "hl-cam-select",
    dataset: { clipId: clip.id },
    attributes: { "aria-label": nameFor(clip, "camera") },
  });
  const { cameraGroup, cameraGroupNum } = clip;
  const only = (text: string) => {
    list.append(element("option", { value: "", text }));
    // A small window cuts it short.
    list.title = text;
    list.disabled = true;
    return list;
  };
  // Start and finish of the short reels are cut from several cameras.
  if (isFlashMode(clip.mode) && ["START", "FINISH"].includes(typeCategory(clip))) {
    const nextCamera = clip.cameraCuts.at(-1)?.cameraGroup;
    return only(
      nextCamera ? t("highlights.table.cameraPair", { camera: cameraGroup, nextCamera }) : cameraGroup,
    );
  }
  if (state.cameraGroups.length === 0) return only(t("highlights.table.cameraUnavailable"));
  const isChosen = (number: number, name: string) =>
    number === cameraGroupNum && name.toLowerCase() === cameraGroup.toLowerCase();
  const chosen = state.cameraGroups.find(({ GroupNum, GroupName }) => isChosen(GroupNum, GroupName));
  if (!chosen) {
    const choose = element("option", { value: "", text: t("highlights.table.chooseCamera") });
    choose.disabled = true;
    list.append(choose);
  }
  list.append(cameras.cloneNode(true));
  list.value = chosen?.GroupName ?? "";
  list.addEventListener("change", () => actions.changeCamera(clip, list));
  return list;
}
