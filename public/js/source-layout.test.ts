import { expect, test } from "vitest";
import { type SourceLayout, type SourceRect, sourceRect } from "./source-layout";

const fullHd = { width: 1920, height: 1080 };

test.each<[string, SourceLayout, Partial<SourceRect>]>([
  [
    "too small a source shrinks the content",
    { ...fullHd, sourceWidth: 960, sourceHeight: 540 },
    { scale: 0.5, renderedWidth: 960, renderedHeight: 540, left: 0, top: 0 },
  ],
  [
    "the free side goes where the alignment says",
    { ...fullHd, sourceWidth: 2000, sourceHeight: 540, alignX: 0.5 },
    { scale: 0.5, left: 520 },
  ],
  [
    "a large source does not enlarge it",
    { ...fullHd, sourceWidth: 3840, sourceHeight: 2160, alignX: 1, alignY: 7 },
    { scale: 1, left: 1920, top: 1080 },
  ],
  [
    "only the content has to fit",
    { ...fullHd, contentWidth: 480, sourceWidth: 480, sourceHeight: 1080 },
    { scale: 1, renderedWidth: 1920 },
  ],
  [
    "nonsense is drawn as if nothing was said",
    { ...fullHd, sourceWidth: Number.NaN, sourceHeight: 0, scale: Number.POSITIVE_INFINITY, alignX: -1 },
    { scale: 1 / 1920, left: 0 },
  ],
  [
    "a scale below nothing shows nothing",
    { ...fullHd, sourceWidth: 1920, sourceHeight: 1080, scale: -2 },
    { scale: 0 },
  ],
])("%s", (_, layout, rect) => {
  expect(sourceRect(layout)).toMatchObject(rect);
});
