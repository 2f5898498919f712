// What became of a request to the host, and how the operator reads about it.

import type { HostAnswer } from "../../contract/bridge";

/** A text of the panel, or the host's own words. */
export type StateText = { key: string; params?: Record<string, unknown> } | { message: unknown } | null;

type HostError = Error & { uiMessage?: unknown };

/** Turns a refusal into an error that carries the host's words. */
export async function accepted<Extra>(pending: Promise<HostAnswer<Extra>>): Promise<{ ok: true } & Extra> {
  const answer = await pending;
  if (answer?.ok === true) return answer;
  const error: HostError = new Error(answer?.error ?? answer?.code ?? "The host refused");
  error.uiMessage = answer ?? {};
  throw error;
}

export function hostText(error: unknown): StateText {
  const message = (error as HostError | undefined)?.uiMessage;
  return message ? { message } : null;
}
