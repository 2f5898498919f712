/** The path of a Chromium-family browser on this machine: TARVEL_BROWSER, the PATH, then the usual places. */
export function findBrowser(): string | undefined;
