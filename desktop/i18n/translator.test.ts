import { expect, test, vi } from "vitest";
import { createTranslator, renderMessage, resolveLocale } from "./translator";

test.each([
  ["es", "pt-BR", "es"],
  ["auto", "pt-PT", "pt-BR"],
  ["auto", "PT_br", "pt-BR"],
  ["auto", "es-419", "es"],
  ["auto", "fr-FR", "en-US"],
  ["klingon", "", "en-US"],
  [undefined, undefined, "en-US"],
])("setting %s on a system in %s speaks %s", (setting, system, locale) => {
  expect(resolveLocale(setting, system)).toBe(locale);
});

const catalogs = {
  "en-US": {
    "clips.one": "{count} clip",
    "clips.other": "{count} clips",
    clips: "clips",
    greeting: "Hello {name}, {missing} {not a name}",
    onlyEnglish: "English",
    "common.unknownError": "Something went wrong.",
    "server.unknownCar": "Car #{car} is not in this session.",
    "server.later": "Later: {reason}",
    "browser.notOpen": "Not open.",
  },
  "pt-BR": { "clips.one": "{count} clipe", "clips.other": "{count} clipes", greeting: "Olá {name}" },
};

test("texts: plural forms, placeholders and what is missing", () => {
  const onMissing = vi.fn();
  const english = createTranslator({ catalogs, locale: "en-US" });
  const portuguese = createTranslator({ catalogs, locale: "pt-BR", onMissing });

  expect(english.t("clips", { count: 1 })).toBe("1 clip");
  expect(english.t("clips", { count: 0 })).toBe("0 clips");
  expect(portuguese.t("clips", { count: 0 })).toBe("0 clipe");
  expect(english.t("clips", { count: "1" })).toBe("clips");

  expect(english.t("greeting", { name: "$& {name}" })).toBe("Hello $& {name}, {missing} {not a name}");
  expect(english.t("greeting", { name: 0, missing: null })).toBe("Hello 0, {missing} {not a name}");

  expect(portuguese.t("onlyEnglish")).toBe("English");
  expect(portuguese.t("constructor")).toBe("constructor");
  expect(portuguese.t("nowhere", null, { fallbackKey: "greeting" })).toBe("Olá {name}");
  portuguese.t("nowhere");
  expect(onMissing.mock.calls).toEqual([["onlyEnglish"], ["constructor"], ["nowhere"]]);
});

test("host messages: nested ones, numbers and unknown codes", () => {
  const { t, formatNumber } = createTranslator({ catalogs, locale: "en-US" });
  const inSpanish = createTranslator({ catalogs: { es: catalogs["en-US"] }, locale: "es" });

  expect(renderMessage(t, { code: "unknownCar", params: { car: 12 } })).toBe(
    "Car #12 is not in this session.",
  );
  const nested = { code: "later", params: { reason: { code: "unknownCar", params: { car: "01" } } } };
  expect(renderMessage(t, nested)).toBe("Later: Car #01 is not in this session.");
  const fraction = { code: "later", params: { reason: 2.5 } };
  expect(renderMessage(t, fraction, { formatNumber })).toBe("Later: 2.5");
  expect(renderMessage(inSpanish.t, fraction, { formatNumber: inSpanish.formatNumber })).toBe("Later: 2,5");
  expect(renderMessage(t, { code: "browser.notOpen" }, { prefix: "" })).toBe("Not open.");
  expect(renderMessage(t, { code: "new" })).toBe("Something went wrong.");
  expect(renderMessage(t, ["odd"])).toBe("Something went wrong.");
  expect(renderMessage(t, "as it is")).toBe("as it is");
  expect(renderMessage(t, null)).toBe("");
});

test("times show hour and minute unless their options say what to show", () => {
  const { formatTime } = createTranslator({ locale: "en-US" });
  const quarterPastSix = new Date(2025, 0, 5, 6, 15, 30);
  expect(formatTime(quarterPastSix, { hourCycle: "h23" })).toBe("06:15");
  expect(formatTime(quarterPastSix, { dayPeriod: "long" })).not.toContain("15");
});
