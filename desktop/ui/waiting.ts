// Leaves pages in the browser for panels that open while the host hangs or has ended: they say so, and try again by themselves.

import { element } from "./dom";
import { i18n, t } from "./i18n";
import { WAITING_PAGES } from "./waiting-pages";

/** As the panel looks, whose style sheets nobody can serve by then. */
const LOOK = `
  body { display: grid; place-items: center; height: 100vh; margin: 0;
    color: #d4d3d8; background: #0d0b16; font: 16px system-ui, sans-serif; }
`;
const TRY_AGAIN_S = 1;

export async function prepareWaitingPage(): Promise<void> {
  try {
    await navigator.serviceWorker.register("waiting-worker.js");
    const store = await caches.open("tarvel-panel");
    const headers = { "Content-Type": "text/html" };
    const { hangs, hasEnded } = WAITING_PAGES;
    await store.put(hangs, new Response(waitingPage(t("connection.away")), { headers }));
    await store.put(hasEnded, new Response(waitingPage(t("connection.ended")), { headers }));
  } catch (failure) {
    // Private windows may have neither.
    console.info("[panel] No page for a host that hangs:", failure);
  }
}

function waitingPage(text: string): string {
  const page = document.implementation.createHTMLDocument("Tarvel");
  page.documentElement.lang = i18n.locale();
  page.head.append(
    element("meta", { attributes: { charset: "utf-8" } }),
    element("meta", { attributes: { "http-equiv": "refresh", content: TRY_AGAIN_S } }),
    element("style", { text: LOOK }),
  );
  page.body.append(element("p", { text, attributes: { role: "status" } }));
  return `<!doctype html>${page.documentElement.outerHTML}`;
}
