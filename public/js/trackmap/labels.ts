// What stands on a car's label, and its picture.

import { lastingPen } from "../common/lasting-pen";
import type { Size } from "./covered-labels";
import type { CarSlot, MapState } from "./state";

export interface Label {
  text: string;
  isWide: boolean;
  look: "plain" | "camera" | "highlighted";
}

interface LabelSize extends Size {
  fontSize: number;
  /** Of the line in the car's colour, which is part of the height. */
  strip: number;
}

/** Pixels in a picture 800 pixels wide, and how wide a label is for each of its letters' height. */
const LETTERS = { camera: 19.2, others: 16.8 };
const WIDTHS = { code: 2.8, place: 2 };

const LOOKS: Record<Label["look"], { ink: string; body: string; top: string }> = {
  plain: { ink: "#d4d3d8", body: "#15141b", top: "#3b3a45" },
  camera: { ink: "#15141b", body: "#d4d3d8", top: "#ebebee" },
  highlighted: { ink: "#ebebee", body: "#e10600", top: "#ff4438" },
};
/**
 * Labels are painted this much larger than they are shown. They glide by fractions of a pixel, and letters painted in
 * place would step from one pixel to the next.
 */
const DETAIL = 2;

/** Undefined for a car without one. */
export function labelOf(car: CarSlot, map: MapState): Label | undefined {
  const { labelMode } = map;
  const isLeader = car.position === 1;
  const isCamera = car.carIdx === map.camCarIdx;
  if (labelMode === "none" || (labelMode === "leaderCam" && !isLeader && !isCamera)) return undefined;

  const isCode = labelMode === "code3" || labelMode === "code3first";
  const code = labelMode === "code3first" ? car.code3First : car.code3;
  if (isCode ? !code : car.position <= 0) return undefined;
  const isWide = isCode || (labelMode === "leaderCam" && isCamera);
  const isHighlighted = (isLeader && map.highlightLeader) || (isCamera && map.highlightCam);
  const look = isHighlighted ? "highlighted" : isCamera ? "camera" : "plain";
  return { text: isWide ? code : String(car.position), isWide, look };
}

/** `unit` is 1 in a picture 800 pixels wide. */
export function labelSize({ isWide }: Label, isCamera: boolean, unit: number): LabelSize {
  const fontSize = Math.round((isCamera ? LETTERS.camera : LETTERS.others) * unit);
  const strip = Math.round(1.8 * unit);
  const width = Math.round(fontSize * (isWide ? WIDTHS.code : WIDTHS.place));
  return { fontSize, strip, width, height: fontSize + Math.round(2.85 * unit) + strip };
}

export function paintLabel(
  { text, look }: Label,
  size: LabelSize,
  color: string,
  font: string,
  pixelRatio: number,
): OffscreenCanvas {
  const { width, height, strip, fontSize } = size;
  const { ink, body, top } = LOOKS[look];
  const scale = DETAIL * pixelRatio;
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
  const pen = lastingPen(canvas);
  pen.scale(canvas.width / width, canvas.height / height);
  const shade = pen.createLinearGradient(0, height, 0, 0);
  shade.addColorStop(0, body);
  shade.addColorStop(0.85, body);
  shade.addColorStop(1, top);
  pen.fillStyle = shade;
  pen.beginPath();
  pen.roundRect(0, 0, width, height, 1);
  pen.fill();
  pen.fillStyle = color;
  pen.fillRect(0, height - strip, width, strip);

  pen.fillStyle = ink;
  pen.font = `700 ${fontSize}px ${font}`;
  pen.textAlign = "center";
  // Capitals and digits are as high as this one, and stand in the middle.
  const inkHeight = pen.measureText("H").actualBoundingBoxAscent;
  pen.fillText(text, width / 2, (height - strip + inkHeight) / 2);
  return canvas;
}
