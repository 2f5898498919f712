import { motionBackgroundMarkup } from "../motion-background";
import type { Graphic } from "../page/graphic";

export const racewinner: Graphic = {
  markup: `
<section class="timed-card race-winner-card" aria-hidden="true">
  <div class="race-winner-card__panel">
    ${motionBackgroundMarkup("race-winner-card__background")}
    <div class="race-winner-card__glow"></div>
    <div class="large-outline race-winner-card__outline"></div>
    <div class="large-number race-winner-card__number"></div>
    <div class="race-winner-card__title"><span>RACE WINNER</span><span class="class-name"></span></div>
    <div class="race-winner-card__flag"><img src="/images/chequered-flag.svg" alt=""></div>
  </div>
  <div id="raceWinnerCar"><img alt=""></div>
  <div class="race-winner-card__name">
    <div id="raceWinnerFirstName"></div>
    <div id="raceWinnerLastName"></div>
  </div>
</section>`,
  styles: ["/css/motion-background.css", "/css/racewinner.css"],
};
