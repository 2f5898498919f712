// Where the windows over the game lie among all others: never over what lies over the game itself, such as the control panel or
// the streaming software.

/** Windows are told by their handles. */
export interface Desktop {
  game: bigint | undefined;
  panel: bigint | undefined;
  /** The one that has the keyboard. */
  front: bigint | undefined;
}

export type Layer = "aboveAll" | "aboveGame" | "belowPanel";

/** One that doesn't need the game belongs to whoever works with it. */
export function layerOf(needsGame: boolean, { game, panel, front }: Desktop): Layer {
  if (game !== undefined && front === game) return "aboveAll";
  if (game !== undefined && needsGame) return "aboveGame";
  // The game may have a name that nobody knows of. Its graphics are worth more than the order of windows.
  return panel !== undefined && front === panel ? "belowPanel" : "aboveAll";
}
