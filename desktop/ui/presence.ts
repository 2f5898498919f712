// Says calmly when the host does not answer, and keeps the operator from settings that would go nowhere meanwhile.

import { api, onPresence } from "./host";
import { showLastingNotice, textWithoutHost } from "./notice";
import { keepFocus } from "./page";

// A host that is back at once was never worth a word.
const PATIENCE_MS = 500;
const ANSWER_MS = 200;
const LOOK_AGAIN_MS = 2000;
/** A program that fell over is back before that. */
const LOOKS_FOR_THE_FALLEN = 6;

export function followPresence(onReturn: () => void): void {
  let look: ReturnType<typeof setTimeout> | undefined;
  let wasAway = false;
  let hasEnded = false;
  let looksInVain = 0;
  let hideNotice = () => {};
  api.onProgramEnd(() => {
    hasEnded = true;
  });
  onPresence((isThere) => {
    clearTimeout(look);
    if (!isThere) {
      wasAway = true;
      look = setTimeout(tellAbsence, hasEnded ? 0 : PATIENCE_MS);
      return;
    }
    hasEnded = false;
    looksInVain = 0;
    setReachable(true);
    if (!wasAway) return;
    wasAway = false;
    hideNotice();
    onReturn();
  });

  async function tellAbsence(): Promise<void> {
    setReachable(false);
    const answer = await lookForHost();
    if (answer === "stranger") {
      showLastingNotice(
        textWithoutHost(
          "connection.restarted",
          "Tarvel was started again, and a new control panel opened. Close this one.",
        ),
      );
      return;
    }
    if (!wasAway) return;
    looksInVain = answer === "nobody" ? looksInVain + 1 : 0;
    hasEnded ||= looksInVain === LOOKS_FOR_THE_FALLEN;
    hideNotice = showLastingNotice(
      hasEnded
        ? textWithoutHost("connection.ended", "Tarvel has ended. Start it again to go on.")
        : textWithoutHost("connection.away", "Tarvel is not answering. Reconnecting…"),
    );
    look = setTimeout(tellAbsence, LOOK_AGAIN_MS);
  }
}

/**
 * Each start of the host has a token of its own, and to a "stranger" the one in this page's address is from an earlier start. Where
 * "nobody" is, the connection is refused at once; a host that hangs is silent.
 */
async function lookForHost(): Promise<"stranger" | "nobody" | "silent" | "host"> {
  const signal = AbortSignal.timeout(ANSWER_MS);
  try {
    const { status } = await fetch(location.href, { cache: "no-store", signal });
    return status === 403 ? "stranger" : "host";
  } catch {
    return signal.aborted ? "silent" : "nobody";
  }
}

/** The sidebar too: nobody knows now whether the simulator is there, and an import would fail for a false reason. */
function setReachable(isReachable: boolean): void {
  keepFocus(() => {
    for (const part of document.querySelectorAll<HTMLElement>(".sidebar, #pages")) part.inert = !isReachable;
  });
}
