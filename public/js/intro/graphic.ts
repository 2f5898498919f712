import type { Graphic } from "../page/graphic";

export const intro: Graphic = {
  markup: `
<section id="introStage" class="intro-stage is-concealed" aria-hidden="true">
  <div id="introTyreLabels" class="intro-tyre-labels"></div>
  <div class="intro-session-card">
    <img id="introEndLogo" alt="" hidden />
    <div id="introEndSeries"></div>
    <div id="introEndSession"></div>
    <div id="introEndRound"></div>
    <div id="introTyreChoices" class="intro-tyre-choices"></div>
  </div>
</section>`,
  styles: ["/css/intro.css"],
};
