// The settings of one notice of the top region. They are so few that their card is made anew each time a drawer opens.

import { INFORMATION_FIELDS, type InformationItem } from "../../../contract/configuration";
import type { InformationKind } from "../../../contract/regions";
import { applyDomainConfig, panel } from "../configuration";
import { element } from "../dom";
import { createDraft, type Draft } from "../drafts";
import { api } from "../host";
import { t } from "../i18n";
import { explained, i18nElement } from "../page";
import { showTyped } from "../settings/setting-controls";
import { bounded } from "../settings/setting-values";
import { itemLabel } from "./region-labels";

/** One row of the card, which shows what is stored whenever it is drawn. */
interface Setting {
  row: HTMLElement;
  draw(): void;
}

let openCard: readonly Setting[] = [];

export function createTopConfig(kind: InformationKind): HTMLElement {
  openCard = [durationOf(kind), ...ownSettingsOf(kind)];
  drawNoticeSettings();
  return element(
    "section",
    { className: "region-extra-card" },
    openCard.map(({ row }) => row),
  );
}

/** The open card shows what is stored, in the language of the moment. */
export function drawNoticeSettings(): void {
  for (const { draw } of openCard) draw();
}

function ownSettingsOf(kind: InformationKind): Setting[] {
  if (kind === "drsEnable") return [startLap()];
  if (kind !== "offTrack") return [];
  const hint = i18nElement("p", { className: "hint" }, "overlays.incidents.hint");
  return [incident("offTrack"), incident("spin"), incident("crash"), { row: hint, draw() {} }];
}

function durationOf(kind: InformationKind): Setting {
  const rule = INFORMATION_FIELDS[kind].duration;
  const seconds = numberInput(`duration-${kind}`, rule, (typed) =>
    changeEntry(kind, { duration: bounded(Math.round(typed || rule.default), rule) }),
  );
  return {
    row: settingRow("overlays.common.showDuration", seconds, "overlays.common.seconds"),
    draw() {
      showTyped(seconds, String(entryOf(kind).duration ?? rule.default));
      seconds.setAttribute("aria-label", t("overlays.top.durationAria", { name: itemLabel(kind) }));
    },
  };
}

function startLap(): Setting {
  const rule = INFORMATION_FIELDS.drsEnable.startLap;
  const lap = numberInput("drsStartLap", rule, (typed) =>
    changeEntry("drsEnable", { startLap: bounded(Math.floor(typed) || rule.default, rule) }),
  );
  return {
    row: settingRow("overlays.drsEnable.startLap", lap, "overlays.drsEnable.hint"),
    draw: () => showTyped(lap, String(entryOf("drsEnable").startLap ?? rule.default)),
  };
}

/** Whether such an incident is worth a notice. */
function incident(name: "offTrack" | "spin" | "crash"): Setting {
  const toggle = element(
    "button",
    { className: "toggle", type: "button", attributes: { id: `incident-${name}`, role: "switch" } },
    element("span", { className: "knob", attributes: { "aria-hidden": true } }),
  );
  const show = (isOn: boolean) => {
    toggle.classList.toggle("on", isOn);
    toggle.setAttribute("aria-checked", String(isOn));
  };
  toggle.addEventListener("click", () => {
    const isOn = !toggle.classList.contains("on");
    show(isOn);
    changeEntry("offTrack", { [name]: isOn });
  });
  return {
    row: settingRow(`overlays.incidents.${name}`, toggle),
    draw: () => show(entryOf("offTrack")[name] !== false),
  };
}

type Entry = Partial<InformationItem>;
const drafts = new Map<InformationKind, Draft<Entry>>();

const storedEntry = (kind: InformationKind): Entry => panel.config?.information?.items?.[kind] ?? {};
const entryOf = (kind: InformationKind): Entry =>
  drafts.get(kind)?.over(storedEntry(kind)) ?? storedEntry(kind);

function changeEntry(kind: InformationKind, changes: Entry): void {
  const draft = drafts.get(kind) ?? createDraft<Entry>();
  drafts.set(kind, draft);
  const answer = draft.send(changes, storedEntry(kind), (entry) =>
    api.setInformationConfig({ items: { [kind]: entry } }),
  );
  drawNoticeSettings();
  applyDomainConfig(answer, "information");
}

function numberInput(
  id: string,
  { min, max }: { min?: number; max?: number },
  change: (typed: number) => void,
): HTMLInputElement {
  const input = element("input", { type: "number", attributes: { id, min, max, step: 1 } });
  input.addEventListener("change", () => change(Number(input.value)));
  return input;
}

function settingRow(label: string, control: HTMLElement, hint?: string): HTMLElement {
  const setting = element("div", { className: "setting" }, [
    i18nElement("label", { className: "label", attributes: { for: control.id } }, label),
    control,
  ]);
  return hint ? explained(setting, control.id, hint) : setting;
}
