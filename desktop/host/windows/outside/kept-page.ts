// Keeps one outside page on show: loads it, brings it back when it crashes or hangs, and says how it is doing.

import type { OutsideBrowser } from "./outside-browser";
import { type OutsidePage, openOutsidePage, type PageFault, type PageSize } from "./outside-page";

export interface PageToShow {
  address: string;
  /** Keeps nothing for the next time. */
  isPrivate: boolean;
  /** Where the page as a whole may go. */
  admits(url: URL): boolean;
  /** A script that gives each newly loaded page its look, before anybody sees it. */
  style?: string;
}

export type KeptFault = PageFault | "styleFailed";

export interface KeptPage {
  readonly state: "loading" | "ready" | "recovering" | "error";
  readonly fault: KeptFault | undefined;
  /** What is drawn is what was asked for, not an error or half a page. */
  readonly isPresentable: boolean;
  readonly page: OutsidePage | undefined;
  resize(size: PageSize): void;
  restyle(style: string | undefined): void;
  photograph(on: boolean): void;
  reload(): void;
  /** The page once it is loaded; rejects when it cannot be. */
  loaded(): Promise<OutsidePage>;
  close(): void;
}

export interface KeptPageParts {
  browser: OutsideBrowser;
  show: PageToShow;
  size: PageSize;
  onChange(): void;
  onPicture(picture: Buffer): void;
}

const LOADING_MS = 60_000;
const RECOVER_MS = 1_000;
const TRY_AGAIN_MS = 15_000;
const FAULT_SHOWN_MS = 10_000;

export function keepPage({ browser, show, size, onChange, onPicture }: KeptPageParts): KeptPage {
  let state: KeptPage["state"] = "loading";
  let fault: KeptFault | undefined;
  let isPresentable = false;
  let isPhotographed = false;
  let { style } = show;
  let page: OutsidePage | undefined;
  /** Raised with every attempt, so that a page which was given up has no say any more. */
  let attempt = 0;
  let timer: NodeJS.Timeout | undefined;
  const waiting: { resolve(page: OutsidePage): void; reject(error: Error): void }[] = [];

  function enter(next: KeptPage["state"], why?: KeptFault): void {
    state = next;
    fault = why;
    onChange();
  }

  function after(ms: number, then: () => void): void {
    clearTimeout(timer);
    timer = setTimeout(then, ms);
  }

  function open(): void {
    const current = ++attempt;
    const isCurrent = () => current === attempt;
    const opening = openOutsidePage({
      ...show,
      browser,
      size,
      onReady: () => opening.then((opened) => (isCurrent() ? present(opened) : undefined)),
      onFault: (why) => isCurrent() && fail(why),
      onLost: () => isCurrent() && recover(),
      onPicture: (picture) => isCurrent() && onPicture(picture),
    });
    opening.then(
      (opened) => {
        if (!isCurrent()) return opened.close();
        page = opened;
        opened.resize(size);
        opened.photograph(isPhotographed);
      },
      () => isCurrent() && recover(),
    );
    after(LOADING_MS, () => fail("loadFailed"));
  }

  async function present(loaded: OutsidePage): Promise<void> {
    const isStyled = await applyStyle(loaded);
    if (loaded !== page) return;
    clearTimeout(timer);
    isPresentable = true;
    for (const { resolve } of waiting.splice(0)) resolve(loaded);
    if (isStyled) enter("ready");
    else enter("error", "styleFailed");
  }

  async function applyStyle(loaded: OutsidePage): Promise<boolean> {
    try {
      if (style) await loaded.run(style);
      return true;
    } catch {
      return false;
    }
  }

  function fail(why: PageFault): void {
    if (why === "loadFailed") {
      isPresentable = false;
      // The connection may come back in the middle of a race, when nobody has a hand free.
      after(TRY_AGAIN_MS, () => page?.reload());
    }
    if (!isPresentable) giveUpWaiting(why);
    // The page itself goes on: it only was not let out.
    else after(FAULT_SHOWN_MS, () => enter("ready"));
    enter("error", why);
  }

  function recover(): void {
    page = undefined;
    isPresentable = false;
    after(RECOVER_MS, open);
    enter("recovering");
  }

  function giveUpWaiting(why: string): void {
    for (const { reject } of waiting.splice(0)) reject(new Error(why));
  }

  open();
  return {
    get state() {
      return state;
    },
    get fault() {
      return fault;
    },
    get isPresentable() {
      return isPresentable;
    },
    get page() {
      return page;
    },
    resize(next) {
      if (JSON.stringify(next) === JSON.stringify(size)) return;
      size = next;
      page?.resize(size);
    },
    async restyle(next) {
      if (next === style) return;
      style = next;
      if (page && isPresentable && !(await applyStyle(page))) enter("error", "styleFailed");
    },
    photograph(on) {
      if (on !== isPhotographed) page?.photograph(on);
      isPhotographed = on;
    },
    reload() {
      isPresentable = false;
      if (page) {
        page.reload();
        after(LOADING_MS, () => fail("loadFailed"));
      } else open();
      enter("loading");
    },
    loaded: () =>
      new Promise((resolve, reject) => {
        if (page && isPresentable) resolve(page);
        else if (state === "error") reject(new Error(fault));
        else waiting.push({ resolve, reject });
      }),
    close() {
      attempt += 1;
      clearTimeout(timer);
      page?.close();
      page = undefined;
      giveUpWaiting("closed");
    },
  };
}
