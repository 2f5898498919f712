// For whom a message is: pages differ in their output, in their class, and in what is heard from them.

import type { HostMessageKind, HostMessages } from "../../../contract/feed";
import type { Target } from "../../../contract/regions";

/** What several pages play at the same moment, and one of them is heard with. */
export type Sound = "intro" | "podium" | "reel" | "cut";
/** By its id, the page that each of them is heard from. */
export type Speakers = Readonly<Partial<Record<Sound, number>>>;

/** What a message may depend on. Pages that agree in it get the same text, which is made only once. */
export interface Audience {
  target: Target;
  /** The pages' region shows this class alone. */
  carClassId: number | undefined;
  /** The simulator's, as its document lists them. */
  readsResults?: boolean;
  /** Those that are heard from here. */
  sounds?: readonly Sound[];
}
export type Compose<Kind extends HostMessageKind> = (audience: Audience) => HostMessages[Kind] | undefined;
