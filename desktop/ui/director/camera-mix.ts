// How much of the air time each camera gets from the automatic director: whole percents that always add up to 100. An
// empty mix leaves the choice to the director.

/** Shares by name of camera, in the order in which they were added. */
export type CameraMix = Readonly<Record<string, number>>;

type Share = readonly [camera: string, share: unknown];

export function totalShare(mix?: CameraMix | null): number {
  return sum(Object.values(mix ?? {}).map(numberOf));
}

export function toggleCamera(mix: CameraMix, camera: string, on: boolean): CameraMix {
  if (Object.hasOwn(mix, camera) === on) return { ...mix };
  if (!on) return apportion(100, otherShares(mix, camera));
  const shares = Object.entries(mix);
  const share = Math.round(100 / (shares.length + 1));
  return { ...apportion(100 - share, shares), [camera]: share };
}

export function setCameraShare(mix: CameraMix, camera: string, wanted: unknown): CameraMix {
  if (!Object.hasOwn(mix, camera)) return { ...mix };
  const others = otherShares(mix, camera);
  if (others.length === 0) return { [camera]: 100 };
  const share = Math.min(Math.max(Math.round(numberOf(wanted)), 1), 100 - others.length);
  // The first one keeps the order.
  return { ...mix, ...apportion(100 - share, others), [camera]: share };
}

export const CameraMixEditor = Object.freeze({ totalShare, toggleCamera, setCameraShare });

const otherShares = (mix: CameraMix, camera: string): Share[] =>
  Object.entries(mix).filter(([name]) => name !== camera);

/** Each camera gets one percent, and its part of what is left by its old share. Whom rounding cost most is made good first. */
function apportion(total: number, shares: readonly Share[]): Record<string, number> {
  const spare = Math.max(0, total - shares.length);
  const weights = shares.map(([, share]) => Math.max(0, numberOf(share) - 1));
  const allWeights = sum(weights);
  const parts = weights.map((weight) =>
    allWeights > 0 ? (spare * weight) / allWeights : spare / shares.length,
  );
  const whole = parts.map((part) => 1 + Math.floor(part));
  const lost = (index: number) => parts[index]! % 1;
  const left = Math.max(0, total - sum(whole));
  for (const index of [...parts.keys()].sort((a, b) => lost(b) - lost(a)).slice(0, left)) whole[index]! += 1;
  return Object.fromEntries(shares.map(([camera], index) => [camera, whole[index]!]));
}

const numberOf = (value: unknown): number => Number(value) || 0;
const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);
