// The champagne out of which the television's title forms.

import { smoothstep } from "../../js/scene/numbers";

export interface Bubble {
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

export interface BubbleState {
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
