// The header's classes steer the rows, so header and list are siblings in this order.

import { motionBackgroundMarkup } from "../motion-background";
import type { Graphic } from "../page/graphic";

export const tower: Graphic = {
  markup: `
<div id="tower" class="tower">
  <header class="tower__header">
    ${motionBackgroundMarkup("tower__header-texture")}
    <img id="seriesLogo" class="series-logo" alt="" style="visibility: hidden" />
    <div class="divider"></div>
    <div id="lap" class="lap"></div>
    <div id="lapInfo" class="lap-info" aria-hidden="true"></div>
  </header>
  <div id="trackHazard" class="tower__hazard" aria-hidden="true">
    <div class="tower__hazard-title">CAUTION</div>
    <div class="tower__hazard-subtitle">TRACK HAZARD</div>
  </div>
  <div id="list" class="list"></div>
  <section id="towerBattle" class="tower__battle" aria-hidden="true">
    <div id="towerBattleTitle" class="tower__battle-title"></div>
    <div id="towerBattleContent" class="tower__battle-content"></div>
  </section>
</div>`,
  styles: ["/css/motion-background.css", "/css/tower.css", "/css/tower-battle.css"],
};
