// A window that opens while the host hangs would stay blank until its end, and one that opens later would hold the browser's own
// words. This worker stands between the two, and shows the page that the last panel left for that moment.

import { WAITING_PAGES } from "./waiting-pages";

interface Navigation extends Event {
  request: Request;
  respondWith(answer: Promise<Response>): void;
}

const PATIENCE_MS = 1500;

addEventListener("fetch", (event) => {
  const { request } = event as Navigation;
  if (request.mode === "navigate") (event as Navigation).respondWith(answer(request));
});

async function answer(request: Request): Promise<Response> {
  const giveUp = new AbortController();
  const patience = setTimeout(() => giveUp.abort(), PATIENCE_MS);
  try {
    return await fetch(request, { signal: giveUp.signal });
  } catch (failure) {
    const page = await caches.match(giveUp.signal.aborted ? WAITING_PAGES.hangs : WAITING_PAGES.hasEnded);
    if (page) return page;
    throw failure;
  } finally {
    clearTimeout(patience);
  }
}
