// The stage of the full-screen tables. One film serves them all, so they differ only in what their scripts put on it.

import { motionBackgroundMarkup } from "../motion-background";
import type { Graphic } from "../page/graphic";

/** The elements with a `data-part`. */
type StagePart =
  | ("stripeTop" | "stripeBottom" | "cardTitle" | "winnerCard" | "scene" | "podium" | "table" | "series")
  | ("scope" | "header" | "bar" | "title" | "featuredTitle" | "classification" | "hud" | "number" | "car")
  | ("carUnavailable" | "leader" | "dots");
export type StageParts = Record<StagePart, HTMLElement>;

export const standingsStage: Graphic = {
  markup: `
<section class="standings-stage" aria-hidden="true">
  <div class="championship__background">${motionBackgroundMarkup()}</div>
  <div class="sm__stripe sm__stripe--top" data-part="stripeTop"></div>
  <div class="sm__stripe sm__stripe--bottom" data-part="stripeBottom"></div>
  <div class="sm__card" data-part="cardTitle"></div>
  <div class="sm__card sm__card--winner" data-part="winnerCard"></div>
  <div class="sm__scene" data-part="scene">
    <div class="sm__podium" data-part="podium"></div>
    <div class="championship__table" data-part="table">
      <div class="championship__eyebrow">
        <span data-part="series"></span>
        <span data-part="scope"></span>
      </div>
      <div class="championship__header" data-part="header">
        <div class="sm__bar" data-part="bar"></div>
        <h1 data-part="title"></h1>
        <span data-part="featuredTitle"></span>
      </div>
      <div class="championship__classification" data-part="classification"></div>
      <div class="championship__featured">
        <div class="sm__hud" data-part="hud"></div>
        <div class="championship__number" data-part="number"></div>
        <div class="championship__car-unavailable" data-part="carUnavailable">NO PICTURE OF THE CAR</div>
        <img class="championship__car" alt="" data-part="car">
        <div class="championship__featured-name" data-part="leader"></div>
      </div>
    </div>
  </div>
  <canvas class="championship__dots" data-part="dots" hidden></canvas>
</section>`,
  styles: ["/css/motion-background.css", "/css/standings-screen.css"],
};
