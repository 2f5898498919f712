import type { Graphic } from "../page/graphic";

export const corner: Graphic = {
  markup: `
<div class="corner-stage">
  <div class="corner-graphic is-hidden" aria-hidden="true">
    <div class="corner-graphic__reveal">
      <span class="corner-graphic__turn">TURN</span>
      <span class="corner-graphic__number" id="cornerNumber"></span>
    </div>
  </div>
</div>`,
  styles: ["/css/corner.css"],
};
