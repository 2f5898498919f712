// The texts on the region pages, which follow the panel's language.

import type { TextValues, Translate } from "../../i18n/translator";

/** A key of the catalogue, with values that may be asked for anew each time the language changes. */
export type Phrase = string | readonly [key: string, values: TextValues | (() => TextValues)];
interface Wording {
  text?: Phrase;
  attrs?: Record<string, Phrase>;
}
/** Gives an element its texts and keeps them translated. */
export type Bind = <Worded extends HTMLElement>(worded: Worded, wording: Wording) => Worded;

interface Wordings {
  bind: Bind;
  /** The language has changed. */
  renew(): void;
  /** The elements have gone, and others will be bound in their place. */
  clear(): void;
}

export function createWordings(translate: Translate): Wordings {
  let bound: { worded: HTMLElement; wording: Wording }[] = [];

  function write(worded: HTMLElement, { text, attrs = {} }: Wording): void {
    if (text) worded.textContent = translated(text);
    for (const [name, phrase] of Object.entries(attrs)) worded.setAttribute(name, translated(phrase));
  }

  function translated(phrase: Phrase): string {
    if (typeof phrase === "string") return translate(phrase);
    const [key, values] = phrase;
    return translate(key, typeof values === "function" ? values() : values);
  }

  return {
    bind(worded, wording) {
      bound.push({ worded, wording });
      write(worded, wording);
      return worded;
    },
    renew() {
      for (const { worded, wording } of bound) write(worded, wording);
    },
    clear() {
      bound = [];
    },
  };
}
