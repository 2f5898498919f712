// Every source brings a function along that asks until the host answers, and then loads the page anew: it is part of the document, since
// any script may be what is lost. Pages that nobody keeps open, such as those of the workshop, lack it.

declare global {
  interface Window {
    beginAnew?: () => void;
  }
}

/** To be called first of all: the document waits for it, and begins anew where it never comes. */
export function noteBeginning(): void {
  if (window.beginAnew) removeEventListener("load", window.beginAnew);
}

export function beginAnew(): void {
  window.beginAnew?.();
}
