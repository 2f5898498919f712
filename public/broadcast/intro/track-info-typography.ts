// The circuit's figures: large numbers with small units, as one word.

import { type IntroModel, roundText, type TrackFigure } from "./model";
import { PALETTE } from "./palette";
import { fittedText, type IntroFamily, type Surface } from "./typography";

interface TextRun {
  text: string;
  family: IntroFamily;
  size: number;
}

interface RunOptions {
  x?: number;
  y: number;
  /** Longer rows are drawn smaller as a whole. */
  width: number;
  gap: number;
  align?: "left" | "center";
}

const LABEL_FAMILY = "IntroBold";
const VALUE_FAMILY = "IntroBlack";
const HEADER_FAMILY = "IntroWide";
const UNIT = /^(?:KM|M|MILES?|METRES?|MINUTES?|HOURS?|LAPS?)$/i;

export function trackMetricRuns(value: unknown, size = 34): TextRun[] {
  const words = String(value).toUpperCase().split(/\s+/).filter(Boolean);
  return words.map((text): TextRun => {
    if (UNIT.test(text)) return { text, family: LABEL_FAMILY, size: size * 0.46 };
    if (text === "/" || text === "|") return { text, family: "IntroRegular", size: size * 0.6 };
    return { text, family: VALUE_FAMILY, size };
  });
}

export function drawTrackStat(
  surface: Surface,
  { label, value }: TrackFigure,
  {
    x = 0,
    width,
    labelY = 14,
    valueY = 50,
    labelSize = 15,
    valueSize = 34,
    align = "left",
  }: {
    x?: number;
    width: number;
    labelY?: number;
    valueY?: number;
    labelSize?: number;
    valueSize?: number;
    align?: "left" | "center";
  },
): void {
  const place = { x, y: labelY, width: width - 4, align };
  const look = { size: labelSize, family: LABEL_FAMILY, color: PALETTE.quietText } as const;
  fittedText(surface, label.toUpperCase(), { ...place, ...look });
  const runs = trackMetricRuns(value, valueSize);
  drawRuns(surface, runs, { x, y: valueY, width: width - 6, gap: valueSize * 0.175, align });
}

export function drawTrackHeader(
  surface: Surface,
  round: IntroModel["event"]["round"],
  text: string,
  width: number,
): void {
  const head = roundText({ round });
  const place: TextRun = { text: head ? `· ${text}` : text, family: HEADER_FAMILY, size: 23 };
  const runs = head ? [{ text: head, family: LABEL_FAMILY, size: 23 } as const, place] : [place];
  drawRuns(surface, runs, { y: 26, width, gap: 8 });
}

function drawRuns(
  surface: Surface,
  runs: readonly TextRun[],
  { x = 0, y, width, gap, align = "left" }: RunOptions,
): void {
  surface.save();
  Object.assign(surface, { fillStyle: PALETTE.text, textAlign: "left", textBaseline: "alphabetic" });
  const fontOf = ({ size, family }: TextRun) => `${size}px ${family}`;
  const widths = runs.map((run) => {
    surface.font = fontOf(run);
    return surface.measureText(run.text).width;
  });
  const total = widths.reduce((sum, each) => sum + each, 0) + gap * Math.max(0, runs.length - 1);
  const scale = Math.min(1, width / Math.max(1, total));
  surface.translate(align === "center" ? x - (total * scale) / 2 : x, y);
  surface.scale(scale, scale);
  let pen = 0;
  for (const [i, run] of runs.entries()) {
    surface.font = fontOf(run);
    surface.fillText(run.text, pen, 0);
    pen += widths[i]! + gap;
  }
  surface.restore();
}
