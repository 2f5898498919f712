// Builds the card of each kind of notice. Its looks and motions stand in the style sheet.

import type { NoticePayloads } from "../../../contract/feed";
import type { InformationKind } from "../../../contract/regions";
import { CARD_BACKGROUND } from "../common/look";
import { readableDriverColor } from "../driver-format";
import { driveMotionBackground } from "../motion-background";
import { placeMotions } from "../page/card-motions";
import type { Moment } from "../page/showing";
import type { MaybeClock } from "../playback-clock";
import { truncatedClock } from "../time-format";
import type { InformationDisplayRecord } from "./display-bundle";
import { createOffTrackCard } from "./off-track";
import {
  classParts,
  ensureFlagsLoaded,
  flagPart,
  makeElement,
  nameParts,
  part,
  setFlagInto,
  surnameOn,
} from "./parts";
import { type PenaltyPage, penaltyStewardsHeadline, penaltySummaryLines } from "./penalty-presentation";

const NO_TIME = "-:--.---";
/** Gives the off-track card its width. */
const SAMPLE_LAP_TIME = 95.123;

export interface NoticeCard {
  element: HTMLElement;
  draw(moment: Moment<InformationDisplayRecord>, clock: MaybeClock): void;
  /** It leaves the page. */
  dispose?(): void;
}

export function buildCard(notice: InformationDisplayRecord, page: PenaltyPage): NoticeCard {
  return notice.kind === "offTrack" ? offTrackCard(notice) : plainCard(notice, page);
}

function offTrackCard(notice: Extract<InformationDisplayRecord, { kind: "offTrack" }>): NoticeCard {
  const size = part("", ...CONTENTS.fastestLap({ ...notice.payload, lapTime: SAMPLE_LAP_TIME }));
  const element = createOffTrackCard(notice, size, { makeElement, ensureFlagsLoaded, setFlagInto });
  return {
    element,
    draw: ({ content, elapsedMs }) => element.syncOffTrack(content, elapsedMs),
    dispose: element.disposeOffTrack,
  };
}

type PlainNotice = Exclude<InformationDisplayRecord, { kind: "offTrack" }>;

function plainCard({ kind, payload }: PlainNotice, page: PenaltyPage): NoticeCard {
  const content = page === "detail" ? penaltyDetail(payload as Penalty) : CONTENTS[kind](payload as never);
  const element = part(`info-card ${CLASSES[kind]}`);
  if (kind === "penalty") {
    element.classList.add(`penalty-${page}`);
    element.dataset["penaltyPage"] = page;
  }
  if ("colors" in payload) {
    const color = readableDriverColor(payload.colors, CARD_BACKGROUND);
    element.style.setProperty("--info-driver-color", color);
  }
  const background = part("info-background", part("info-pattern"));
  element.append(background, ...content);
  return {
    element,
    draw(moment, clock) {
      placeMotions(element, moment);
      driveMotionBackground(background, moment.elapsedMs, clock);
    },
  };
}

type Penalty = NoticePayloads["penalty"];

const CLASSES: Record<Exclude<InformationKind, "offTrack">, string> = {
  fastestLap: "info-fastest",
  drsEnable: "info-drs",
  lapsToGo: "info-laps",
  newRaceLeader: "info-leader",
  penalty: "info-penalty",
};

const CONTENTS: {
  [Kind in Exclude<InformationKind, "offTrack">]: (payload: NoticePayloads[Kind]) => HTMLElement[];
} = {
  fastestLap: (payload) => [
    part("fastest-title", "FASTEST LAP"),
    ...classParts(payload),
    part("fastest-driver", ...nameParts("fastest", payload)),
    part("fastest-time", payload.lapTime > 0 ? truncatedClock(payload.lapTime) : NO_TIME),
  ],
  drsEnable: () => [
    part("drs-accent"),
    part("drs-logo", picture("/images/drs.svg")),
    part("drs-message", part("drs-bold", "DRS"), part("drs-plain", "ENABLED")),
  ],
  lapsToGo: ({ text = "" }) => [part("laps-text", text)],
  newRaceLeader: ({ number = "1", ...driver }) => [
    part("leader-name", part("leader-last info-last", surnameOn(driver))),
    part("leader-label", driver.className === undefined ? "NEW RACE LEADER" : "NEW CLASS LEADER"),
    ...classParts(driver),
    part(
      `leader-number ${number.length > 2 ? "has-three-digits" : ""}`,
      part("leader-num-outline", number),
      part("leader-num-fill", number),
    ),
  ],
  penalty(payload) {
    const { top, bottom } = penaltySummaryLines(payload);
    const lines = top ? [part("penalty-top", top)] : [];
    return [
      penaltyLogo(),
      part("penalty-summary-label", ...lines, part("penalty-bottom", bottom)),
      part("penalty-driver", ...nameParts("penalty", payload)),
      flagPart("penalty-country", payload.flairName),
      penaltyMark(),
    ];
  },
};

function penaltyDetail(payload: Penalty): HTMLElement[] {
  const who = payload.surname?.toUpperCase() ?? surnameOn(payload);
  return [
    penaltyLogo(),
    part(
      "penalty-detail-copy",
      part("penalty-headline", penaltyStewardsHeadline(payload)),
      part("penalty-reason", `${who} - ${payload.detail?.text ?? ""}`),
    ),
    penaltyMark(),
  ];
}

function penaltyLogo(): HTMLElement {
  return part("penalty-logo", picture("/images/iRacing-Inline-BW-White.png"));
}

function penaltyMark(): HTMLElement {
  const layers = [part("penalty-bang-ghost", "!"), part("penalty-bang-main", "!"), part("penalty-smoke")];
  return part("penalty-bang", ...layers);
}

function picture(address: string): HTMLImageElement {
  const image = new Image();
  image.src = address;
  image.alt = "";
  return image;
}
