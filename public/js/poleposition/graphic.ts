import { motionBackgroundMarkup } from "../motion-background";
import type { Graphic } from "../page/graphic";

const sector = (number: number) => `
<div class="pp-sector">
  <div class="pp-sector__label">SECTOR ${number}</div>
  <div data-pole-field="sector-${number}"></div>
</div>`;

export const poleposition: Graphic = {
  markup: `
<section id="pole-position-card" class="timed-card" aria-hidden="true">
  <div class="pp-first">
    ${motionBackgroundMarkup("pp-background")}
    <div class="pp-title"><b data-pole-field="title"></b><b data-pole-field="subtitle"></b></div>
    <div class="pp-driver">
      <div data-pole-field="first-name"></div>
      <div data-pole-field="last-name"></div>
      <div class="pp-country">
        <div data-pole-field="country"></div>
        <div data-pole-field="country-flag"></div>
        <div class="class-name" data-pole-field="class"></div>
      </div>
    </div>
    <div class="pp-tyre">
      <div data-pole-field="tyre-letter"></div>
      <div data-pole-field="tyre-name"></div>
    </div>
    <div class="pp-lap"><div data-pole-field="lap-time"></div></div>
  </div>
  <div class="pp-second">${[1, 2, 3].map(sector).join("")}</div>
</section>`,
  styles: ["/css/motion-background.css", "/css/poleposition.css"],
};
