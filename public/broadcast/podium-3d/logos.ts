// Logos on boards and suits, whose colours nobody has chosen for them.

import { contrastRatio } from "../../js/driver-format-core";
import { createCanvas, type Pen } from "../../js/scene/paint";
import type { Logo } from "./stage-pictures";

/** As large as it fits, around the middle of its place. */
export function drawWithin(
  pen: Pen,
  logo: Logo,
  place: { width: number; height: number; x: number; y: number },
  ground: string,
): void {
  const scale = Math.min(place.width / logo.width, place.height / logo.height);
  const [width, height] = [logo.width * scale, logo.height * scale];
  const [x, y] = [place.x - width / 2, place.y - height / 2];
  const own = colorOf(logo);
  if (own && contrastRatio(own, ground) < 2.2) {
    // As such patches have it. All logos can be read on dark: black ones bring a light ground along.
    pen.fillStyle = "#15171c";
    pen.beginPath();
    pen.roundRect(x - 18, y - 18, width + 36, height + 36, 14);
    pen.fill();
  }
  pen.drawImage(logo, x, y, width, height);
}

/** The mean of what is painted, read from a small copy: the graphics card takes its time to hand out a large one. */
function colorOf(logo: Logo): string | undefined {
  const pen = createCanvas(64, 64).getContext("2d", { willReadFrequently: true })!;
  pen.drawImage(logo, 0, 0, 64, 64);
  const { data } = pen.getImageData(0, 0, 64, 64);
  const sum = [0, 0, 0];
  let painted = 0;
  for (let i = 0; i < data.length; i += 4) {
    painted += data[i + 3]!;
    for (let channel = 0; channel < 3; channel++) sum[channel]! += data[i + channel]! * data[i + 3]!;
  }
  if (painted === 0) return undefined;
  return `#${sum
    .map((value) =>
      Math.round(value / painted)
        .toString(16)
        .padStart(2, "0"),
    )
    .join("")}`;
}
