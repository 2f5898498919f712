// The settings as the host has told them, and the road of a change: sent to the host, which stores it and sends everything
// back. A refused change leaves no trace: the stored settings are read again and every control shows them. What the operator
// has only typed or asked for never gets in here: it stands beside the settings, as a draft.

import type { HostAnswer, MirrorStatus, Refusal } from "../../contract/bridge";
import type { Configuration } from "../../contract/configuration";
import { GENERIC_FAILURE_KEY } from "../i18n/translator";
import { api } from "./host";
import { i18n, t } from "./i18n";

const told: { config: Configuration | null; notices: number } = { config: null, notices: 0 };
export const panel: { readonly config: Configuration | null } = told;

type Draw = (config: Configuration) => void;
const drawings: Draw[] = [];

/** Runs with the whole configuration after every change, whoever made it. */
export function onRedraw(draw: Draw): void {
  drawings.push(draw);
}

export function applyUI(config: Configuration | null): void {
  if (!config) return;
  told.config = config;
  for (const draw of drawings) draw(config);
}

export function followSettings(): void {
  api.onConfigChange((config) => {
    told.notices++;
    applyUI(config);
  });
}

/**
 * To be called before the host is asked for settings; the answer goes to what this returns. It may have waited for the disk, and
 * then whatever the host has told meanwhile is newer.
 */
export function expectSettings(): (answer: Partial<Configuration> | null) => void {
  const { notices } = told;
  return (answer) => {
    const isNewest = notices === told.notices;
    applyUI(answer && isNewest ? ({ ...told.config, ...answer } as Configuration) : told.config);
  };
}

/** Every control shows what the host has stored; without an answer, what it last told. */
export async function redrawFromHost(): Promise<void> {
  const show = expectSettings();
  show(await api.getConfig().catch(() => null));
}

/** Sends a section's change. `label` names the section in the log. */
export async function applyDomainConfig<Extra>(
  pending: Promise<HostAnswer<Extra>>,
  label: string,
): Promise<HostAnswer<Extra>> {
  let refusal: Refusal;
  try {
    const answer = await pending;
    if (answer?.ok !== false) return answer;
    refusal = { ok: false, code: answer.code, params: answer.params, error: refusedChange(answer).message };
  } catch (failure) {
    refusal = { ok: false, error: (failure as Error).message };
  }
  console.warn(`[panel] [${label}]`, refusal.error);
  await redrawFromHost();
  return refusal;
}

export function refusedChange(answer: Refusal): Error & Pick<Refusal, "code" | "params"> {
  const error = new Error(answer.error || answer.code || "The host refused the change");
  return Object.assign(error, { code: answer.code, params: answer.params });
}

export function failureStatus(
  answer: Partial<Refusal> | null | undefined,
  fallbackKey = GENERIC_FAILURE_KEY,
): MirrorStatus {
  return { state: "error", code: answer?.code || fallbackKey, params: answer?.params };
}

/** The code of such a status is a full key of the catalogue. */
export function statusErrorText(status: MirrorStatus): string {
  return t(status.code || GENERIC_FAILURE_KEY, status.params, { fallbackKey: GENERIC_FAILURE_KEY });
}

/** The text of a refusal {code, params}. */
export const serverText = (refusal: unknown): string => i18n.message(refusal);

const waiting = new Map<string, { timer: ReturnType<typeof setTimeout>; sendNow(): void }>();

/** Runs `send` once `key` has rested for so long; a later call with the same key takes its place. */
export function sendWhenRested(key: string, waitMs: number, send: () => void): void {
  cancelWaiting(key);
  const sendNow = () => {
    cancelWaiting(key);
    send();
  };
  waiting.set(key, { timer: setTimeout(sendNow, waitMs), sendNow });
}

export function cancelWaiting(key: string): void {
  clearTimeout(waiting.get(key)?.timer);
  waiting.delete(key);
}

// Whoever closes the panel right after the last step wants to keep it.
window.addEventListener("pagehide", () => {
  for (const { sendNow } of [...waiting.values()]) sendNow();
});

export const isWaiting = (key: string): boolean => waiting.has(key);
