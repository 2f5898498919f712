// The globe's clock.

export { clamp, mix, smoothstep as smooth } from "../../js/scene/numbers";
export { FPS, HEIGHT, WIDTH } from "../intro/plane";

export const DURATION = 12.7363;
export const FRAME_COUNT = 765;
