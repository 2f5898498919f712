import type { Graphic } from "../page/graphic";

export const trackmap: Graphic = {
  // The mask cuts the middle out of the band, so that the picture behind shows through between two edges.
  markup: `
<div id="trackmap-container">
  <svg id="track-svg">
    <mask id="track-hollow" maskUnits="userSpaceOnUse">
      <rect id="track-hollow-base" fill="#fff" />
      <path id="track-cut-out" />
    </mask>
    <path id="track-outline" />
    <g mask="url(#track-hollow)">
      <path id="track-border" />
    </g>
    <g id="track-hazards"></g>
    <path id="track-path" />
    <rect id="track-start-finish" />
  </svg>
  <canvas id="car-canvas"></canvas>
</div>`,
  styles: ["/css/trackmap.css"],
};
