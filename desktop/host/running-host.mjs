// Plain JavaScript, since `npm start` looks for a running host before anything is installed or built.

/** A press of nothing but this program: web pages can't send a POST without saying where they come from. */
export const SHOW_PANEL_PATH = "/panel/show";

/** Lets the Tarvel that answers on this port open its control panel. False when there is none. */
export async function showRunningPanel(port) {
  try {
    const response = await fetch(`http://127.0.0.1:${port}${SHOW_PANEL_PATH}`, {
      method: "POST",
      signal: AbortSignal.timeout(2000),
    });
    return response.ok && (await response.text()) === "Tarvel";
  } catch {
    return false;
  }
}
