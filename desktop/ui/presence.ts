// Says calmly when the host does not answer, and keeps the operator from settings that would go nowhere meanwhile.

import { onPresence } from "./host";
import { hideNotice, showLastingNotice, textWithoutHost } from "./notice";

// A host that is back at once was never worth a word.
const PATIENCE_MS = 500;
const ANSWER_MS = 200;
const LOOK_AGAIN_MS = 2000;

export function followPresence(onReturn: () => void): void {
  let look: ReturnType<typeof setTimeout> | undefined;
  let wasAway = false;
  onPresence((isThere) => {
    clearTimeout(look);
    if (!isThere) {
      wasAway = true;
      look = setTimeout(tellAbsence, PATIENCE_MS);
      return;
    }
    setReachable(true);
    if (!wasAway) return;
    wasAway = false;
    hideNotice();
    onReturn();
  });

  async function tellAbsence(): Promise<void> {
    setReachable(false);
    if (await isTurnedAway()) {
      showLastingNotice(
        textWithoutHost(
          "connection.restarted",
          "Tarvel was started again, and a new control panel opened. Close this one.",
        ),
      );
      return;
    }
    if (!wasAway) return;
    showLastingNotice(textWithoutHost("connection.away", "Tarvel is not answering. Reconnecting…"));
    look = setTimeout(tellAbsence, LOOK_AGAIN_MS);
  }
}

/** Each start of the host has a token of its own, and the one in this page's address may be from an earlier start. */
async function isTurnedAway(): Promise<boolean> {
  const signal = AbortSignal.timeout(ANSWER_MS);
  const answer = await fetch(location.href, { cache: "no-store", signal }).catch(() => undefined);
  return answer?.status === 403;
}

/** The sidebar too: nobody knows now whether the simulator is there, and an import would fail for a false reason. */
function setReachable(isReachable: boolean): void {
  for (const part of document.querySelectorAll<HTMLElement>(".sidebar, #pages, #picture"))
    part.inert = !isReachable;
}
