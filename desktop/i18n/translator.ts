// Turns translation keys and the host's messages into text. Host and control panel share it, so that a refusal reads
// the same wherever it is shown.

import { AUTOMATIC_LANGUAGE, type LanguageSetting, LOCALES, type Locale } from "../../contract/bridge";
import type { TextValue } from "../../contract/panel-text";

export type Catalogue = Record<string, string>;
export type TextValues = Record<string, unknown>;
export type Translate = (
  key: string,
  params?: TextValues | null,
  options?: { fallbackKey?: string },
) => string;

export interface Translator {
  locale: string;
  t: Translate;
  has(key: string): boolean;
  formatDate(value: unknown, options?: Intl.DateTimeFormatOptions): string;
  formatTime(value: unknown, options?: Intl.DateTimeFormatOptions): string;
  formatNumber(value: number, options?: Intl.NumberFormatOptions): string;
}

export const FALLBACK_LOCALE: Locale = "en-US";
export const LANGUAGE_SETTINGS: readonly LanguageSetting[] = Object.freeze([AUTOMATIC_LANGUAGE, ...LOCALES]);
export const NATIVE_LANGUAGE_NAMES: Readonly<Record<Locale, string>> = Object.freeze({
  "pt-BR": "Português (Brasil)",
  es: "Español",
  "en-US": "English (US)",
});
export const GENERIC_FAILURE_KEY = "common.unknownError";

/** A setting that is no locale, such as the automatic one, follows the system. */
export function resolveLocale(setting: unknown, systemLocale?: string | null): Locale {
  const chosen = LOCALES.find((locale) => locale === setting);
  if (chosen) return chosen;
  const language = String(systemLocale ?? "")
    .toLowerCase()
    .split(/[-_]/)[0];
  if (language === "pt") return "pt-BR";
  return language === "es" ? "es" : "en-US";
}

export function createTranslator(options: {
  catalogs?: Partial<Record<string, Catalogue>>;
  locale: string;
  onMissing?: (key: string) => void;
}): Translator {
  const { locale, onMissing } = options;
  const catalogue = options.catalogs?.[locale] ?? {};
  const fallback = options.catalogs?.[FALLBACK_LOCALE] ?? {};
  const reported = new Set<string>();
  let pluralRules: Intl.PluralRules | undefined;
  // To make one takes longer than to write a whole list of numbers.
  const numberFormats = new Map<string, Intl.NumberFormat>();

  function pluralCategory(count: number): string {
    try {
      pluralRules ??= new Intl.PluralRules(locale);
      return pluralRules.select(count);
    } catch {
      return "other";
    }
  }

  function find(texts: Catalogue, key: string, params?: TextValues | null): string | undefined {
    const count = params?.["count"];
    if (typeof count === "number") {
      const plural = [`${key}.${pluralCategory(count)}`, `${key}.other`].find((form) =>
        Object.hasOwn(texts, form),
      );
      if (plural) return texts[plural];
    }
    return Object.hasOwn(texts, key) ? texts[key] : undefined;
  }

  const t: Translate = (key, params, { fallbackKey } = {}) => {
    let text = find(catalogue, key, params);
    if (text === undefined) {
      if (!reported.has(key)) {
        reported.add(key);
        onMissing?.(key);
      }
      text = find(fallback, key, params);
    }
    if (text === undefined && fallbackKey) {
      text = find(catalogue, fallbackKey, params) ?? find(fallback, fallbackKey, params);
    }
    return text === undefined ? key : fillPlaceholders(String(text), params);
  };

  return {
    locale,
    t,
    has: (key) => Object.hasOwn(catalogue, key) || Object.hasOwn(fallback, key),
    formatDate: (value, format) => new Intl.DateTimeFormat(locale, format).format(asDate(value)),
    formatTime: (value, format = {}) => {
      const timed = TIME_OF_DAY_OPTIONS.some((name) => format[name] !== undefined);
      const shown: Intl.DateTimeFormatOptions = timed
        ? format
        : { hour: "2-digit", minute: "2-digit", ...format };
      return new Intl.DateTimeFormat(locale, shown).format(asDate(value));
    },
    formatNumber(value, format) {
      const key = JSON.stringify(format) ?? "";
      const numbers = numberFormats.get(key) ?? new Intl.NumberFormat(locale, format);
      numberFormats.set(key, numbers);
      return numbers.format(value);
    },
  };
}

export interface RenderOptions {
  /** Stands before the message's code; the empty text for codes that are full keys. */
  prefix?: string | null;
  fallbackKey?: string;
  formatNumber?: (value: number) => string;
}

export function renderMessage(t: Translate, message: unknown, options: RenderOptions = {}): string {
  if (message === undefined || message === null || message === "") return "";
  if (typeof message === "string") return message;
  const fallbackKey = options.fallbackKey ?? GENERIC_FAILURE_KEY;
  if (!isHostMessage(message)) return t(fallbackKey);

  let params: TextValues | undefined = message.params;
  if (params && typeof params === "object") {
    params = Object.fromEntries(
      Object.entries(params).map(([name, value]) => [name, renderValue(t, value, options)]),
    );
  }
  return t((options.prefix ?? "server.") + message.code, params, { fallbackKey });
}

function renderValue(t: Translate, value: unknown, options: RenderOptions): unknown {
  if (isHostMessage(value)) return renderMessage(t, value, options);
  const isFraction = typeof value === "number" && Number.isFinite(value) && !Number.isInteger(value);
  return isFraction && options.formatNumber ? options.formatNumber(value) : value;
}

function isHostMessage(value: unknown): value is { code: string; params?: Record<string, TextValue> } {
  const code = (value as { code?: unknown } | null)?.code;
  return typeof value === "object" && typeof code === "string" && code !== "";
}

function fillPlaceholders(text: string, params?: TextValues | null): string {
  if (!params) return text;
  // A function as replacement, since a driver's name may hold "$&".
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    const value = Object.hasOwn(params, name) ? params[name] : undefined;
    return value === undefined || value === null ? placeholder : String(value);
  });
}

const TIME_OF_DAY_OPTIONS = [
  "hour",
  "minute",
  "second",
  "fractionalSecondDigits",
  "dayPeriod",
  "timeStyle",
  "dateStyle",
] as const;

function asDate(value: unknown): Date {
  return value instanceof Date ? value : new Date(value as string | number);
}

/** The whole core as one object, as the panel's page offers it to its scripts. */
export const TarvelI18n = Object.freeze({
  SUPPORTED_LOCALES: LOCALES,
  FALLBACK_LOCALE,
  LANGUAGE_SETTINGS,
  NATIVE_LANGUAGE_NAMES,
  resolveLocale,
  createTranslator,
  renderMessage,
});
