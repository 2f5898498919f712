// The settings cards of every graphic, built from the table of controls. Each control shows what the host has stored
// and sends its change as a patch of one field.

import type { HostAnswer } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import { applyDomainConfig, panel } from "../configuration";
import { element } from "../dom";
import { createDraft, type Draft } from "../drafts";
import { api } from "../host";
import { i18n } from "../i18n";
import { $, explained, i18nElement } from "../page";
import { isTog } from "../toggle";
import { CONDITIONS, CONTROLS, SETTINGS_CARDS } from "./cards";
import {
  type Control,
  type EditedSection,
  type ReelName,
  type Row,
  SECTION_SETTERS,
  type SettingsCard,
} from "./controls";
import {
  followActiveSlider,
  keepNumbersFromWheel,
  keepTypedNumbers,
  kindOf,
  labelled,
} from "./setting-controls";
import { storedValue } from "./setting-values";

/** The cards wait in the hidden holder until a drawer shows them. */
export function buildSettings(holder: Element): void {
  holder.append(
    ...SETTINGS_CARDS.map((card) => {
      const built = buildCard(card);
      built.dataset["extraItem"] = card.item;
      return built;
    }),
  );
}

export function buildCard({ title, rows }: SettingsCard): HTMLElement {
  return element("section", { className: "region-extra-card" }, [
    labelled("h3", { className: "card-title" }, title),
    ...rows.map(buildRow),
  ]);
}

export function drawSettings(config: Partial<Configuration>): void {
  drawControls(CONTROLS, config);
  showDependentRows();
}

export function drawControls(controls: readonly Control[], config: Partial<Configuration>): void {
  for (const control of controls) {
    kindOf(control).draw(control, storedValue(control, config[control.section]) as never);
  }
}

export function bindSettings(): void {
  followActiveSlider();
  keepNumbersFromWheel();
  keepTypedNumbers();
  for (const control of CONTROLS) {
    kindOf(control).wire(control, (value) => {
      showDependentRows();
      const { section, reel, field } = control;
      if (reel) changeReel(reel, { [field]: value });
      else sendSetting(section, { [field]: value });
    });
  }
  // Some sliders say their value in words.
  i18n.onChange(() => panel.config && drawSettings(panel.config));
}

const reels: Record<ReelName, Draft<object>> = { miniclip: createDraft(), dynamic: createDraft() };

function changeReel(reel: ReelName, changes: object): void {
  const stored = panel.config?.highlights?.[reel] ?? {};
  const answer = reels[reel].send(changes, stored, (whole) => api.setHighlightsConfig({ [reel]: whole }));
  applyDomainConfig(answer, "highlights");
}

/** Of those that the log doesn't call as the settings do. */
const LOG_LABELS: Partial<Record<EditedSection, string>> = {
  racewinner: "race-winner",
  last4laps: "last-4-laps",
  livepoints: "live-points",
};

export function sendSetting(section: EditedSection, patch: Record<string, unknown>) {
  const send = api[SECTION_SETTERS[section]] as (patch: Record<string, unknown>) => Promise<HostAnswer>;
  return applyDomainConfig(send(patch), LOG_LABELS[section] ?? section);
}

function buildRow(row: Row): Node {
  switch (row.kind) {
    case "heading":
      return labelled("h3", { className: "card-title" }, row.label);
    case "hint":
      return i18nElement("p", { className: "hint", attributes: row.id ? { id: row.id } : {} }, row.label);
    case "group":
      return element(
        "div",
        { className: "setting-group", attributes: { id: row.id } },
        row.rows.map(buildRow),
      );
    default:
      return buildSetting(row);
  }
}

function buildSetting(control: Control): Node {
  const isWide = control.isWide || control.kind === "sessions" || control.kind === "sound";
  const leadsGroup = CONDITIONS.some(
    ({ when }) => when.control === control.id && when.otherwise === "dimmed",
  );
  const shape = leadsGroup ? "lead" : isWide ? "wide" : control.kind;
  const content = kindOf(control).build(control);
  // Only a single control can have a label element; a group of checkboxes refers to its own by id.
  const label =
    control.kind === "sessions"
      ? labelled(
          "span",
          {
            className: control.isTitled ? "unseen" : "label",
            attributes: { id: `${control.id}Label` },
          },
          control.label,
        )
      : labelled("label", { className: "label", attributes: { for: control.id } }, control.label);
  const setting = element("div", { className: `setting setting--${shape}` }, [label, ...content]);
  return control.hint ? explained(setting, control.id, control.hint) : setting;
}

/** Follows what the controls show, so that a row appears before the host has answered. */
function showDependentRows(): void {
  for (const { id, when } of CONDITIONS) {
    const control = $<HTMLSelectElement>(`#${when.control}`);
    const rows = $(`#${id}`);
    if (!control || !rows) continue;
    const applies = (typeof when.is === "boolean" ? isTog(control) : control.value) === when.is;
    if (when.otherwise === "hidden") rows.hidden = !applies;
    else rows.style.opacity = applies ? "1" : "0.4";
  }
}
