// Redraws a flag with nothing but plain paths, as exactly as a few kilobytes allow. Coats of arms, some of them a
// hundred times larger, lose what is smaller than a hair at the size of a driver's flag.
import svgpath from "svgpath";

/** As long as one flag may be. The whole store is loaded by every frame that names a driver. */
const MAX_LENGTH = 7000;

/** Lengths in units of the drawing, which is 640 wide and shown 36 pixels wide. */
interface Detail {
  /** How far an outline may stray from the original. */
  tolerance: number;
  decimals: number;
  /** Shapes smaller than this are left out. */
  smallest: number;
}
const DETAILS: readonly Detail[] = [
  { tolerance: 0.15, decimals: 1, smallest: 0 },
  { tolerance: 0.5, decimals: 0, smallest: 2 },
  { tolerance: 1, decimals: 0, smallest: 4 },
  { tolerance: 1.5, decimals: 0, smallest: 6 },
  { tolerance: 2, decimals: 0, smallest: 8 },
  { tolerance: 3, decimals: 0, smallest: 12 },
];

export function simplifiedDrawing(svg: string): string {
  const shapes = shapesOf(svg);
  let drawing = "";
  for (const detail of DETAILS) {
    drawing = draw(shapes, detail);
    if (drawing.length <= MAX_LENGTH) break;
  }
  return drawing;
}

interface Tag {
  name: string;
  attributes: Record<string, string>;
  children: Tag[];
}

interface Point {
  x: number;
  y: number;
}

/** A straight line to `end`, or a curve when it has control points. */
interface Stretch {
  control?: [Point, Point];
  end: Point;
}

interface Outline {
  start: Point;
  stretches: Stretch[];
  closed: boolean;
}

interface Shape {
  outlines: Outline[];
  strokeWidth: number;
  /** Everything but the outline, as it will stand in the markup. */
  look: string;
  isFilled: boolean;
}

/** The innermost transformation comes first. */
interface Surroundings {
  styles: Record<string, string>;
  opacity: number;
  transforms: string[];
}

const INHERITED = [
  "fill",
  "fill-rule",
  "fill-opacity",
  "stroke",
  "stroke-width",
  "stroke-linecap",
  "stroke-linejoin",
];
const NOT_DRAWN = new Set(["defs", "clipPath", "linearGradient", "radialGradient", "marker"]);

function shapesOf(svg: string): Shape[] {
  const root = parse(svg);
  const byId = new Map<string, Tag>();
  const index = (tag: Tag) => {
    if (tag.attributes["id"]) byId.set(tag.attributes["id"], tag);
    tag.children.forEach(index);
  };
  index(root);

  const shapes: Shape[] = [];
  const visit = (tag: Tag, around: Surroundings, isReferred = false) => {
    if (NOT_DRAWN.has(tag.name) && !isReferred) return;
    const { attributes } = tag;
    const inside: Surroundings = {
      styles: { ...around.styles },
      opacity: around.opacity * Number(attributes["opacity"] ?? 1),
      transforms: attributes["transform"]
        ? [attributes["transform"], ...around.transforms]
        : around.transforms,
    };
    for (const name of INHERITED) if (attributes[name]) inside.styles[name] = attributes[name];

    const path = pathOf(tag);
    if (path) shapes.push(shapeOf(path, inside, byId));
    const stars = attributes["marker-mid"] && byId.get(idIn(attributes["marker-mid"]));
    if (path && stars) {
      for (const { end } of outlinesOf(path, []).flatMap((outline) => outline.stretches)) {
        const transforms = [`translate(${end.x} ${end.y})`, ...inside.transforms];
        visit(stars, { ...inside, transforms }, true);
      }
    }
    if (tag.name === "use") {
      const { x = 0, y = 0 } = attributes;
      const original = byId.get((attributes["xlink:href"] ?? attributes["href"] ?? "").slice(1));
      if (!original) throw new Error(`<use> refers to nothing: ${JSON.stringify(attributes)}`);
      visit(original, { ...inside, transforms: [`translate(${x} ${y})`, ...inside.transforms] }, true);
    }
    for (const child of tag.children) visit(child, inside);
  };
  visit(root, { styles: {}, opacity: 1, transforms: [] });
  return shapes;
}

function parse(svg: string): Tag {
  const root: Tag = { name: "", attributes: {}, children: [] };
  const open = [root];
  for (const [, closing, name, attributes, empty] of svg.matchAll(/<(\/?)([\w:]+)([^>]*?)(\/?)>/g)) {
    if (closing) {
      open.pop();
      continue;
    }
    const tag: Tag = { name: name!, attributes: {}, children: [] };
    for (const [, key, value] of attributes!.matchAll(/([\w:-]+)="([^"]*)"/g)) tag.attributes[key!] = value!;
    open.at(-1)!.children.push(tag);
    if (!empty) open.push(tag);
  }
  return root;
}

function pathOf({ name, attributes }: Tag): string | undefined {
  if (name === "path") return attributes["d"];
  const length = (...names: string[]) => Number(names.map((each) => attributes[each]).find(Boolean) ?? 0);
  if (name === "rect") {
    const [width, height] = [length("width"), length("height")];
    const [rx, ry] = [Math.min(length("rx", "ry"), width / 2), Math.min(length("ry", "rx"), height / 2)];
    return roundedBox(length("x"), length("y"), width, height, rx, ry);
  }
  if (name === "circle" || name === "ellipse") {
    const [rx, ry] = [length("rx", "r"), length("ry", "r")];
    return roundedBox(length("cx") - rx, length("cy") - ry, 2 * rx, 2 * ry, rx, ry);
  }
  return undefined;
}

function roundedBox(x: number, y: number, width: number, height: number, rx: number, ry: number): string {
  const corner = (dx: number, dy: number) => (rx && ry ? `a${rx} ${ry} 0 0 1 ${dx} ${dy}` : "");
  const [across, down] = [width - 2 * rx, height - 2 * ry];
  return [
    `M${x + rx} ${y}h${across}${corner(rx, ry)}v${down}${corner(-rx, ry)}`,
    `h${-across}${corner(-rx, -ry)}v${-down}${corner(rx, -ry)}z`,
  ].join("");
}

function shapeOf(path: string, { styles, opacity, transforms }: Surroundings, byId: Map<string, Tag>): Shape {
  const fill = paint(styles["fill"] ?? "#000", byId);
  const stroke = paint(styles["stroke"] ?? "none", byId);
  const look = [fill === "#000" ? "" : ` fill="${fill}"`];
  const fillOpacity = opacity * Number(styles["fill-opacity"] ?? 1);
  if (fillOpacity < 1) look.push(` fill-opacity="${fillOpacity}"`);
  if (styles["fill-rule"] === "evenodd") look.push(' fill-rule="evenodd"');
  // Drawings give their widths in points here and there.
  const strokeWidth = Number.parseFloat(styles["stroke-width"] ?? "1") * scaleOf(transforms);
  const isStroked = stroke !== "none" && strokeWidth > 0;
  if (isStroked) {
    look.push(` stroke="${stroke}" stroke-width="${Number(strokeWidth.toFixed(1))}"`);
    for (const name of ["stroke-linecap", "stroke-linejoin"])
      if (styles[name] === "round" && strokeWidth > 3) look.push(` ${name}="round"`);
  }
  return {
    outlines: fill === "none" && !isStroked ? [] : outlinesOf(path, transforms),
    strokeWidth: isStroked ? strokeWidth : 0,
    look: look.join(""),
    isFilled: fill !== "none",
  };
}

/** A gradient becomes its middle colour: at this size nobody sees it, and it would need an id. */
function paint(value: string, byId: Map<string, Tag>): string {
  if (!value.startsWith("url(")) return shortColour(value);
  let gradient = byId.get(idIn(value));
  while (gradient && gradient.children.length === 0) {
    gradient = byId.get((gradient.attributes["xlink:href"] ?? gradient.attributes["href"] ?? "").slice(1));
  }
  const colours = (gradient?.children ?? []).map((stop) => channels(stop.attributes["stop-color"] ?? "#000"));
  if (colours.length === 0) throw new Error(`${value} has no colours`);
  const mean = [0, 1, 2].map((channel) =>
    Math.round(colours.reduce((sum, colour) => sum + colour[channel]!, 0) / colours.length),
  );
  return shortColour(`#${mean.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`);
}

const idIn = (reference: string) => reference.slice("url(#".length, -1);

function shortColour(colour: string): string {
  if (colour === "#000001") return "#000";
  return colour.toLowerCase().replace(/^#(.)\1(.)\2(.)\3$/, "#$1$2$3");
}

function channels(colour: string): number[] {
  if (colour === "red") return [255, 0, 0];
  const digits = colour.length === 4 ? colour.slice(1).replace(/./g, "$&$&") : colour.slice(1);
  if (!/^[\da-f]{6}$/i.test(digits)) throw new Error(`Colour ${colour} is not given in numbers`);
  return [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16));
}

function placed(path: string, transforms: readonly string[]) {
  return transforms.reduce((result, transform) => result.transform(transform), svgpath(path));
}

function scaleOf(transforms: readonly string[]): number {
  const [first] = outlinesOf("M1 0L0 0L0 1", transforms);
  const [corner, other] = first!.stretches.map(({ end }) => end);
  const [ax, ay] = [first!.start.x - corner!.x, first!.start.y - corner!.y];
  const [bx, by] = [other!.x - corner!.x, other!.y - corner!.y];
  return Math.sqrt(Math.abs(ax * by - ay * bx));
}

function outlinesOf(path: string, transforms: readonly string[]): Outline[] {
  const outlines: Outline[] = [];
  let outline: Outline | undefined;
  let start: Point = { x: 0, y: 0 };
  placed(path, transforms)
    .abs()
    .unshort()
    .unarc()
    .iterate((segment, _, x, y) => {
      const [command, ...numbers] = segment as [string, ...number[]];
      if (command === "M") {
        start = { x: numbers[0]!, y: numbers[1]! };
        outline = undefined;
        return;
      }
      // After a closed outline, the next one may start from the same point without a move.
      if (!outline) outlines.push((outline = { start, stretches: [], closed: false }));
      if (command === "Z") {
        outline.closed = true;
        outline = undefined;
        return;
      }
      outline.stretches.push(stretch(command, numbers, { x, y }));
    });
  return outlines;
}

function stretch(command: string, numbers: number[], from: Point): Stretch {
  const point = (at: number): Point => ({ x: numbers[at]!, y: numbers[at + 1]! });
  if (command === "L") return { end: point(0) };
  if (command === "H") return { end: { x: numbers[0]!, y: from.y } };
  if (command === "V") return { end: { x: from.x, y: numbers[0]! } };
  if (command === "C") return { control: [point(0), point(2)], end: point(4) };
  if (command === "Q") {
    const towards = (end: Point): Point => ({
      x: end.x + (2 / 3) * (point(0).x - end.x),
      y: end.y + (2 / 3) * (point(0).y - end.y),
    });
    return { control: [towards(from), towards(point(2))], end: point(2) };
  }
  throw new Error(`Path command ${command} is not expected`);
}

function draw(shapes: readonly Shape[], detail: Detail): string {
  const drawn: { look: string; path: string; boxes: Box[]; isFilled: boolean }[] = [];
  for (const { outlines, strokeWidth, look, isFilled } of shapes) {
    const kept = outlines.filter((outline) => {
      const box = boxOf(outline);
      const size = Math.max(box.right - box.left, box.bottom - box.top);
      const isThin = !isFilled && strokeWidth < detail.smallest / 8;
      return size + strokeWidth > detail.smallest && !isThin && touchesFrame(box, strokeWidth);
    });
    const path = kept.map((outline) => written(straightened(outline, detail.tolerance), detail.decimals));
    if (path.join("") === "") continue;
    const boxes = kept.map(boxOf);
    const last = drawn.at(-1);
    // Outlines that overlap within one path could cut holes into each other.
    const joins =
      last?.look === look &&
      (!isFilled || !boxes.some((box) => last.boxes.some((other) => overlap(box, other))));
    if (joins) {
      last.path += path.join("");
      last.boxes.push(...boxes);
    } else drawn.push({ look, path: path.join(""), boxes, isFilled });
  }
  return drawn.map(({ look, path }) => `<path${look} d="${path}"/>`).join("");
}

interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

function boxOf({ start, stretches }: Outline): Box {
  const points = [start, ...stretches.flatMap(({ control = [], end }) => [...control, end])];
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
}

const overlap = (a: Box, b: Box) =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
const touchesFrame = (box: Box, margin: number) =>
  overlap(box, { left: -margin, top: -margin, right: 640 + margin, bottom: 480 + margin });

/** Flat curves become lines, and points that hardly bend a line are left out. */
function straightened({ start, stretches, closed }: Outline, tolerance: number): Outline {
  const result: Stretch[] = [];
  let from = start;
  let run: Point[] = [start];
  const endRun = () => {
    result.push(
      ...withoutNeedless(run, tolerance)
        .slice(1)
        .map((end) => ({ end })),
    );
  };
  for (const each of stretches) {
    const isFlat = !each.control?.some((point) => 0.75 * distance(point, from, each.end) > tolerance);
    if (isFlat) run.push(each.end);
    else {
      endRun();
      result.push(each);
      run = [each.end];
    }
    from = each.end;
  }
  endRun();
  return { start, stretches: result, closed };
}

function withoutNeedless(points: Point[], tolerance: number): Point[] {
  const first = points[0]!;
  const last = points.at(-1)!;
  let farthest = 0;
  let at = 0;
  for (let index = 1; index < points.length - 1; index++) {
    const away = distance(points[index]!, first, last);
    if (away > farthest) [farthest, at] = [away, index];
  }
  if (farthest <= tolerance) return points.length > 1 ? [first, last] : [first];
  return [
    ...withoutNeedless(points.slice(0, at + 1), tolerance),
    ...withoutNeedless(points.slice(at), tolerance).slice(1),
  ];
}

/** From a point to the nearest one of the line between two others. */
function distance(point: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const length = dx * dx + dy * dy;
  const along = length === 0 ? 0 : ((point.x - from.x) * dx + (point.y - from.y) * dy) / length;
  const share = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - from.x - share * dx, point.y - from.y - share * dy);
}

function written({ start, stretches, closed }: Outline, decimals: number): string {
  const grid = 10 ** decimals;
  const rounded = ({ x, y }: Point): Point => ({ x: Math.round(x * grid), y: Math.round(y * grid) });
  let from = rounded(start);
  let path = `M${numbers([from.x, from.y], grid)}`;
  let command = "M";
  for (const { control = [], end } of stretches) {
    const points = [...control, end].map(rounded);
    const to = points.at(-1)!;
    const steps = points.flatMap(({ x, y }) => [x - from.x, y - from.y]);
    if (steps.every((step) => step === 0)) continue;
    let next = control.length > 0 ? "c" : "l";
    if (next === "l" && steps[1] === 0) [next] = ["h", steps.pop()];
    else if (next === "l" && steps[0] === 0) [next] = ["v", steps.shift()];
    const text = numbers(steps, grid);
    path += next === command ? (text.startsWith("-") ? text : ` ${text}`) : next + text;
    command = next;
    from = to;
  }
  if (command === "M") return "";
  return closed ? `${path}z` : path;
}

function numbers(values: readonly number[], grid: number): string {
  return values
    .map((value) => String(value / grid).replace(/^(-?)0\./, "$1."))
    .join(" ")
    .replaceAll(" -", "-");
}
