// How high the sun stands. Whatever shows the session's light asks here, so that no picture has evening while another has day.

/** Degrees. A summer's day, wherever the circuit is. */
const AT_NOON = 62;

/** Degrees above the horizon; it rises at six. */
export function sunHeight(hour: number): number {
  return AT_NOON * Math.sin((Math.PI * (hour - 6)) / 12);
}
