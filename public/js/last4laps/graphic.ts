import { motionBackgroundMarkup } from "../motion-background";
import type { Graphic } from "../page/graphic";

const cells = (markup: string) => markup.repeat(4);
const ROW = `
<div class="last4-driver">
  <span class="last4-position"></span><span class="last4-flag" aria-hidden="true"></span><span class="last4-surname"></span>
</div>
${cells('<div class="last4-cell"><span></span></div>')}`;

export const last4laps: Graphic = {
  markup: `
<section class="timed-card last4-card" aria-hidden="true">
  ${motionBackgroundMarkup("last4-card__background")}
  <div class="last4-grid">
    <div class="last4-title">LAST 4 LAPS</div>
    ${cells('<div class="last4-lap"></div>')}
    ${ROW}
    ${ROW}
  </div>
</section>`,
  styles: ["/css/motion-background.css", "/css/last4laps.css"],
};
