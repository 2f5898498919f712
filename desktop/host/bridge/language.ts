// The panel's texts in the operator's language.

import type { LanguageSetting, LanguageState, Locale } from "../../../contract/bridge";
import english from "../../i18n/locales/en-US.json";
import spanish from "../../i18n/locales/es.json";
import portuguese from "../../i18n/locales/pt-BR.json";
import { resolveLocale } from "../../i18n/translator";

const CATALOGUES: Record<Locale, Record<string, string>> = {
  "en-US": english,
  es: spanish,
  "pt-BR": portuguese,
};

export function languageState(
  setting: LanguageSetting,
  systemLocale = Intl.DateTimeFormat().resolvedOptions().locale,
): LanguageState {
  const locale = resolveLocale(setting, systemLocale);
  // The panel has no catalogue of its own to fall back on.
  return { setting, locale, messages: { ...english, ...CATALOGUES[locale] } };
}
