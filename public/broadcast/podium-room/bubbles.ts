// The champagne out of which the television's title forms.

import { clamp, smoothstep } from "../../js/scene/numbers";
import { createCanvas, type Pen } from "../../js/scene/paint";
import { seeded } from "../podium-3d/materials";
import { CAPITALS_RISE, PICTURE, SCALE, type ScreenState, screenState } from "./screen-timeline";

const WIDTH = PICTURE.width;
/** Of the letters in which the bubbles are placed. The title's own size stretches them. */
const LETTERS = 76;

interface Dot {
  x: number;
  y: number;
  radius: number;
  phase: number;
  birth: number;
}

/** The title's word, made of bubbles. Its typeface must be there before it is built. */
export class ChampagneLetters {
  readonly ink: readonly Dot[];
  readonly stream: readonly Bubble[];
  readonly sprite = sprite();

  constructor() {
    const draw = seeded(6235);
    this.ink = dotsOf("CONGRATULATIONS", draw);
    this.stream = Array.from({ length: 880 }, () => {
      const { x, y } = this.ink[Math.floor(draw() * this.ink.length)] ?? { x: 0, y: 0 };
      const [birth, life, speed] = [0.77 * draw(), 0.2 + 0.52 * draw(), 30 + 92 * draw()];
      return {
        x,
        y,
        birth,
        life,
        speed,
        radius: 0.65 + 1.75 * draw(),
        drift: 3 + 10 * draw(),
        phase: 6.28 * draw(),
      };
    });
  }

  draw(pen: Pen, time: number, { titleY, titleSize }: ScreenState): void {
    const word = smoothstep(0, 0.1, time) * (1 - smoothstep(0.35, 0.85, time));
    pen.save();
    pen.translate(WIDTH / 2, titleY * SCALE);
    pen.scale(titleSize / LETTERS, titleSize / LETTERS);
    for (const { x, y, radius, phase, birth } of this.ink) {
      const shimmer = 0.85 + 0.15 * Math.sin(9 * time + phase);
      this.#stamp(pen, x, y, 1.4 * radius, word * smoothstep(birth, birth + 0.11, time) * shimmer);
    }
    pen.restore();
    // All of them leave the letters before the title rises.
    const middle = screenState(0).titleY * SCALE;
    for (const bubble of this.stream) {
      const now = bubbleMotion(bubble, time);
      if (now) this.#stamp(pen, WIDTH / 2 + now.x, middle + now.y, 1.4 * now.radius, 0.86 * now.alpha);
    }
    pen.globalAlpha = 1;
  }

  #stamp(pen: Pen, x: number, y: number, radius: number, alpha: number): void {
    if (alpha <= 0) return;
    pen.globalAlpha = clamp(alpha);
    pen.drawImage(this.sprite, x - radius, y - radius, 2 * radius, 2 * radius);
  }
}

/** Places all over the letters, from the middle of the word. */
function dotsOf(word: string, draw: () => number): Dot[] {
  const canvas = createCanvas(WIDTH, 160);
  const pen = canvas.getContext("2d", { willReadFrequently: true })!;
  pen.font = `400 ${LETTERS}px ScreenBrand`;
  pen.textAlign = "center";
  pen.textBaseline = "middle";
  pen.fillText(word, WIDTH / 2, 80 + CAPITALS_RISE * LETTERS);
  const { data } = pen.getImageData(0, 0, WIDTH, 160);
  const dots: Dot[] = [];
  for (let y = 35; y <= 123; y += 2) {
    for (let x = 90; x <= 1444; x += 2) {
      if (data[4 * (y * WIDTH + x) + 3]! < 110 || draw() > 0.83) continue;
      const at = { x: x - WIDTH / 2 + 1.4 * (draw() - 0.5), y: y - 80 + 1.4 * (draw() - 0.5) };
      dots.push({ ...at, radius: 0.65 + 1.2 * draw(), phase: 6.28 * draw(), birth: 0.12 * draw() });
    }
  }
  return dots;
}

export function sprite(): HTMLCanvasElement {
  const canvas = createCanvas(48, 48);
  const pen = canvas.getContext("2d")!;
  const glass = pen.createRadialGradient(22, 22, 10, 24, 24, 21);
  glass.addColorStop(0, "rgba(255, 240, 205, 0.16)");
  glass.addColorStop(0.76, "rgba(255, 236, 196, 0.3)");
  glass.addColorStop(0.88, "rgba(255, 243, 211, 0.45)");
  glass.addColorStop(1, "rgba(255, 243, 211, 0)");
  pen.fillStyle = glass;
  pen.fillRect(0, 0, 48, 48);
  const rim = (from: number, to: number, width: number, color: string) => {
    pen.beginPath();
    pen.arc(24, 24, 17, from, to);
    pen.lineWidth = width;
    pen.strokeStyle = color;
    pen.stroke();
  };
  rim(3.5, 5.2, 1.6, "rgba(255, 251, 232, 0.92)");
  rim(0.5, 1.7, 0.9, "rgba(255, 232, 190, 0.5)");
  return canvas;
}

interface Bubble {
  /** Where it leaves the title's letters, in pixels from their middle. */
  x: number;
  y: number;
  birth: number;
  life: number;
  /** Pixels a second, upwards. */
  speed: number;
  radius: number;
  drift: number;
  phase: number;
}

interface BubbleState {
  x: number;
  y: number;
  radius: number;
  alpha: number;
}

/** Undefined before the bubble has risen and after it has burst. */
export function bubbleMotion(bubble: Bubble, time: number): BubbleState | undefined {
  const age = time - bubble.birth;
  if (age < 0 || age > bubble.life) return undefined;
  return {
    x: bubble.x + Math.sin(5 * age + bubble.phase) * bubble.drift * age,
    y: bubble.y - bubble.speed * age - 30 * age ** 2,
    radius: bubble.radius * (1 + 0.28 * age),
    alpha: smoothstep(0, 0.065, age) * (1 - smoothstep(0.55 * bubble.life, bubble.life, age)),
  };
}
