import type { Graphic } from "../page/graphic";

export const trackmap3d: Graphic = {
  markup: `
<div id="viewport" data-ratio="column">
  <div id="stage"></div>
  <div id="labels"></div>
  <div id="loading"><strong></strong><span></span></div>
</div>`,
  styles: ["/css/trackmap3d.css"],
};
