// The language of the panel's page: translates every marked text, runs the language selectors, and tells its listeners
// when the operator, here or in another window, chose another language.

import { AUTOMATIC_LANGUAGE, type BridgeApi, type LanguageState } from "../../contract/bridge";
import {
  createTranslator,
  FALLBACK_LOCALE,
  LANGUAGE_SETTINGS,
  NATIVE_LANGUAGE_NAMES,
  renderMessage,
  type Translate,
} from "../i18n/translator";
import { element } from "./dom";
import { api } from "./host";

export const i18n = initRendererI18n(api.i18n);
export const t = i18n.t;

function initRendererI18n(host: BridgeApi["i18n"]) {
  // Until the host has sent its texts, keys show themselves.
  let translator = createTranslator({ locale: FALLBACK_LOCALE });
  let current: { setting: string; locale: string | null } = { setting: AUTOMATIC_LANGUAGE, locale: null };
  const listeners = new Set<() => void>();
  const selectors = new Set<HTMLSelectElement>();

  const t: Translate = (key, params, options) => translator.t(key, params, options);

  function apply(root: Element | Document = document): void {
    const marked = [...root.querySelectorAll<HTMLElement>("[data-i18n], [data-i18n-attr]")];
    if (root instanceof HTMLElement) marked.unshift(root);
    for (const node of marked) {
      if (node.dataset["i18n"]) node.textContent = t(node.dataset["i18n"]);
      for (const [name, key] of markedAttributes(node.dataset["i18nAttr"])) node.setAttribute(name, t(key));
    }
  }

  function adopt(state: LanguageState | undefined): void {
    if (state?.messages && state.locale) {
      translator = createTranslator({ catalogs: { [state.locale]: state.messages }, locale: state.locale });
      current = { setting: state.setting, locale: state.locale };
      document.documentElement.lang = state.locale;
    }
    apply();
    showSetting();
  }

  function showSetting(): void {
    for (const list of selectors) list.value = current.setting;
  }

  function mountSelector(container: Element): HTMLSelectElement {
    const list = container instanceof HTMLSelectElement ? container : element("select");
    if (list !== container) container.append(list);
    list.dataset["languageSelect"] = "";
    if (list.options.length !== LANGUAGE_SETTINGS.length) {
      list.replaceChildren(
        ...LANGUAGE_SETTINGS.map((setting) =>
          setting === AUTOMATIC_LANGUAGE
            ? element("option", { value: setting, dataset: { i18n: "language.auto" } })
            : element("option", { value: setting, text: NATIVE_LANGUAGE_NAMES[setting] }),
        ),
      );
    }
    if (!selectors.has(list)) {
      selectors.add(list);
      list.addEventListener("change", async () => {
        // The texts change with the host's notice; a refusal leaves them and puts the list back.
        await host.set(list.value as LanguageState["setting"]).catch(() => {});
        showSetting();
      });
    }
    apply(list);
    showSetting();
    return list;
  }

  async function readLanguage(): Promise<void> {
    adopt(
      await host.get().catch((failure: Error) => {
        console.error("[i18n] Could not read the language:", failure);
        return undefined;
      }),
    );
  }

  function tellListeners(): void {
    for (const listener of [...listeners]) {
      try {
        listener();
      } catch (failure) {
        console.error("[i18n] A language listener failed:", failure);
      }
    }
  }

  async function start(): Promise<void> {
    if (document.readyState === "loading") {
      await new Promise((resolve) => document.addEventListener("DOMContentLoaded", resolve, { once: true }));
    }
    for (const place of document.querySelectorAll("[data-language-select]")) mountSelector(place);
    host.onChange((state) => {
      adopt(state);
      tellListeners();
    });
    await readLanguage();
  }

  return {
    ready: start(),
    t,
    message: (message: unknown) =>
      renderMessage(t, message, { formatNumber: (value) => translator.formatNumber(value) }),
    locale: () => current.locale ?? document.documentElement.lang,
    apply,
    onChange(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    mountSelector,
    /** The language may have changed while the host was away. */
    async refresh() {
      await readLanguage();
      tellListeners();
    },
    formatDate: (value: unknown, options?: Intl.DateTimeFormatOptions) =>
      translator.formatDate(value, options),
    formatTime: (value: unknown, options?: Intl.DateTimeFormatOptions) =>
      translator.formatTime(value, options),
    formatNumber: (value: number, options?: Intl.NumberFormatOptions) =>
      translator.formatNumber(value, options),
  };
}

/** "title: a.key; placeholder: b.key" as pairs. */
function markedAttributes(marks = ""): [name: string, key: string][] {
  return marks.split(";").flatMap((mark) => {
    const colon = mark.indexOf(":");
    const name = mark.slice(0, Math.max(colon, 0)).trim();
    const key = mark.slice(colon + 1).trim();
    return name && key ? [[name, key] as [string, string]] : [];
  });
}
