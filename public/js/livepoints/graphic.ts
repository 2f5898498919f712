import { motionBackgroundMarkup } from "../motion-background";
import type { Graphic } from "../page/graphic";

const moment = (name: string) => `
<div class="live-points__moment live-points__moment--${name}" data-moment="${name}"></div>`;

export const livepoints: Graphic = {
  markup: `
<section id="livePointsCard" class="timed-card" aria-hidden="true">
  ${motionBackgroundMarkup("live-points__background")}
  <div class="live-points__driver-side">
    <div id="livePointsOutline" class="large-outline"></div>
    <div id="livePointsNumber" class="large-number"></div>
    <img id="livePointsCar" alt="">
    <div id="livePointsTitle"></div>
  </div>
  <div class="live-points__table">${moment("top")}${moment("local")}</div>
</section>`,
  styles: ["/css/motion-background.css", "/css/livepoints.css"],
};
