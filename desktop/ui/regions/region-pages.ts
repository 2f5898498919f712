// Brings the region pages to life: their controller, the order list on each of them and the drawer below it, and the
// road from there to the host.

import type { Configuration, Outputs, RegionLayout } from "../../../contract/configuration";
import { REGIONS, type Region } from "../../../contract/regions";
import { applyDomainConfig, panel } from "../configuration";
import { createDraft } from "../drafts";
import { api } from "../host";
import { i18n, t } from "../i18n";
import { type ItemChoice, type OrderItem, type OrderReport, OverlayOrder } from "../overlay-order";
import { $ } from "../page";
import { RegionSettings } from "../region-settings";
import { drawAirTimes, forgetRefusals } from "./air-times";
import { cacheExtraConfigNodes, drawerContent, drawerTitle, parkRegionExtraNodes } from "./item-drawer";
import { drawNoticeSettings } from "./notice-settings";
import {
  applyRegionPatch,
  configuredByRegion,
  connectRegionPages,
  copyRegionUrl,
  flushRegionPresentation,
  queueRegionPresentation,
  setRegionPlayback,
} from "./region-changes";
import { regionItemLabels } from "./region-labels";
import { handleShowOverlayNow } from "./show-now";
import { buildStartAfterSelects } from "./start-after";

const regionSettings = RegionSettings.createController({
  translate: t,
  callbacks: {
    onPlaybackChange: ({ region, enabled }) => setRegionPlayback(region, enabled),
    onClassFilterCommit: ({ region, classFilter }) => applyRegionPatch(region, { classFilter }),
    onDisplayChange: ({ region, ...display }) => applyRegionPatch(region, display),
    onPresentationChange: queueRegionPresentation,
    onPresentationCommit: flushRegionPresentation,
    onPositionCommit: ({ region, position }) => applyRegionPatch(region, { position }),
    onViewportCommit: ({ region, viewport }) => applyRegionPatch(region, { viewport }),
    onCopyUrl: ({ region, url }) => copyRegionUrl(region, url),
    onConfigClose({ region, key: item }) {
      configuredByRegion[region] = null;
      renderRegionOrder(region);
      // Whoever works by keyboard goes on from the row whose settings these were.
      $(`#${region}OrderList [data-key="${item}"] .overlay-config-btn`)?.focus();
    },
  },
});

export function buildRegionPages(): void {
  regionSettings.build();
  connectRegionPages(regionSettings);
  cacheExtraConfigNodes();
  buildStartAfterSelects();
  i18n.onChange(renderRegionText);
}

/** Also the notice whose settings are open below its list. */
export function renderRegionOrders(): void {
  for (const region of REGIONS) renderRegionOrder(region);
  forgetRefusals();
  drawNoticeSettings();
}

function renderRegionText(): void {
  regionSettings.relabel();
  renderRegionOrders();
  for (const region of REGIONS) {
    const item = configuredByRegion[region];
    const refs = regionSettings.refs(region);
    if (item && refs && !refs.drawer.hidden) refs.drawerTitle.textContent = drawerTitle(item);
  }
}

const drawnLists = new Map<Region, string>();

function renderRegionOrder(region: Region): void {
  const refs = regionSettings.refs(region);
  if (!refs) return;
  const labels = regionItemLabels(region);
  const { order, fixed } = drafts.get(region)!.layout.over({ ...panel.config?.layout?.[region] });
  const options = {
    region,
    order: order ?? Object.keys(labels),
    fixed: fixed ?? {},
    configured: configuredByRegion[region],
    items: regionItems(region),
    labels,
  };
  // Most notices are about something else, and must not end a row's drag or wipe what a button has just said.
  const look = JSON.stringify([options, t("regions.order.showNow")]);
  if (drawnLists.get(region) === look) return;
  drawnLists.set(region, look);
  OverlayOrder.render(
    refs.orderList,
    options,
    handleRegionOrderUpdate,
    handleShowOverlayNow,
    openElementConfig,
  );
  drawAirTimes();
}

function regionItems(region: Region): Record<string, OrderItem> {
  const config: Partial<Configuration> = panel.config ?? {};
  const sections = (region === "top" ? config.information?.items : config) as
    | Record<string, { enabled?: boolean } | undefined>
    | undefined;
  const changed: Partial<Record<string, Outputs>> = drafts.get(region)!.outputs.over({});
  return Object.fromEntries(
    Object.keys(regionItemLabels(region)).map((item) => {
      const draft = changed[item];
      const { game, obs } = draft ?? config.regions?.[region]?.items?.[item] ?? {};
      // A graphic that is switched off shows both outputs off, whatever is stored for them.
      const enabled = draft ? draft.game || draft.obs : sections?.[item]?.enabled !== false;
      const outputs = { game: enabled && game === true, obs: enabled && obs === true };
      return [item, { enabled, transition: item === "replay", outputs }];
    }),
  );
}

/** What the host has not yet answered. */
const drafts = new Map(
  REGIONS.map((region) => [
    region,
    { layout: createDraft<Partial<RegionLayout>>(), outputs: createDraft<Record<string, Outputs>>() },
  ]),
);

async function handleRegionOrderUpdate({ region, items = {}, order, fixed }: OrderReport): Promise<void> {
  const { layout, outputs } = drafts.get(region)!;
  const changes = { ...(order && { order }), ...(fixed && { fixed }) };
  const answers = Object.entries(items).map(([item, chosen]) =>
    outputs.send({ [item]: chosen.outputs }, {}, () =>
      api.setRegionItemOutputs(region, item, chosen.outputs),
    ),
  );
  if (order || fixed) answers.push(layout.send(changes, {}, () => api.setLayoutConfig(region, changes)));
  renderRegionOrder(region);
  await Promise.all(answers.map((answer) => applyDomainConfig(answer, region)));
  renderRegionOrder(region);
}

function openElementConfig({ region, key: item }: ItemChoice): void {
  parkRegionExtraNodes(regionSettings.refs(region)?.drawerBody);
  configuredByRegion[region] = item;
  renderRegionOrder(region);
  const drawer = regionSettings.openDrawer(region, item, {
    title: drawerTitle(item),
    content: drawerContent(region, item),
  });
  // The next Tab leads into it, past all the rows in between.
  drawer.focus({ preventScroll: true });
  drawer.scrollIntoView({ block: "nearest", behavior: "smooth" });
}
