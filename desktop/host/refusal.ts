import type { Refusal } from "../../contract/bridge";

/** The answer to a request that has changed nothing. `code` names the text with which the control panel says why. */
export function refuse(code: string, params?: Refusal["params"]): Refusal {
  return params ? { ok: false, code, params } : { ok: false, code };
}
