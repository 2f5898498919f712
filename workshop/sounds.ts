// Plays and writes the sounds that come with the program: node workshop/run.mjs workshop/sounds.ts
import { INCLUDED_SOUNDS } from "../contract/configuration";
import { perform } from "./sounds/band";
import { writeSound } from "./sounds/file";
import { master, mix } from "./sounds/mix";
import { INTRO, REEL } from "./sounds/scores";
import { drawTransition } from "./sounds/transition";

await writeSound(INCLUDED_SOUNDS.intro, master(mix(perform(INTRO, 4)), 3));
await writeSound(INCLUDED_SOUNDS.transition, master(drawTransition(), 0.2));
await writeSound(INCLUDED_SOUNDS.reel, master(mix(perform(REEL, 3)), 2));
