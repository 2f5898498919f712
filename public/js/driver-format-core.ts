// How every graphic shortens a driver's name, reads the colours of the car and names its tyres. The simulator hands
// names over as drivers typed them: accents, class markers, digits, and scripts that our typefaces cannot draw.

// ---- Names

/** Words that belong to the surname they stand before. Those with a blank are two words of the name. */
export const SURNAME_PARTICLES: ReadonlySet<string> = new Set([
  "da",
  "das",
  "de",
  "do",
  "dos",
  "del",
  "della",
  "di",
  "dal",
  "dalla",
  "dei",
  "du",
  "des",
  "le",
  "la",
  "lo",
  "el",
  "san",
  "mc",
  "st",
  "van",
  "der",
  "den",
  "ten",
  "ter",
  "te",
  "'t",
  "vd",
  "v.d",
  "v d",
  "van de",
  "von",
  "vom",
  "zu",
  "zur",
  "af",
  "av",
  "ibn",
  "bin",
  "al",
]);

export const SURNAME_SUFFIXES: ReadonlySet<string> = new Set(["jr", "sr", "ii", "iii", "iv", "v"]);

export type SurnameMode = "full" | "compact";
export interface SplitDriverName {
  first: string;
  last: string;
}

/** UTF-8 that another program read as Latin-1 ("VasquÃ©z") is read again. */
export function repairUtf8Mojibake(value: unknown): string {
  const text = textOf(value);
  if (!/[ÃÂ][\u0080-\u00BF]/.test(text) || /[\u0100-\uFFFF]/.test(text)) return text;
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(
      Uint8Array.from(text, (character) => character.charCodeAt(0)),
    );
  } catch {
    return text;
  }
}

/** The form for the display typeface, whose capital Ü is too tall for a row. */
export function marqueFontText(value: unknown): string {
  return repairUtf8Mojibake(value).normalize("NFC").replaceAll("Ü", "U").replaceAll("ü", "u");
}

export function normalizeASCII(value: unknown): string {
  return repairUtf8Mojibake(value)
    .normalize("NFD")
    .replace(/[\u0300-\u036F]/g, "")
    .replace(/\s+/g, " ")
    .trim();
}

/** Letters that no typeface here has, and what stands where a letter was lost. */
const UNDRAWABLE = /[\p{Script=Han}\uFFFD?]+/gu;

/** The full name as graphics can draw it, without digits, class marker and initials. Only teams keep theirs. */
export function safeDriverName(name: unknown): string {
  const written = marqueFontText(name);
  if (isTeamName(written)) return written.replace(UNDRAWABLE, "-");
  return written
    .replace(/[0-9]/g, "")
    .replace(UNDRAWABLE, "-")
    .replace(/\s(?:PAM|AM|PRO)\s*$/i, "")
    .split(/\s+/)
    .filter((word) => word !== "" && !/^\p{L}\.?$/u.test(word))
    .join(" ");
}

/** A space at which no line breaks. */
const TEAM_SPACE = "\u00A0";

/**
 * Its words belong together: so the last one of "Apex Racing Team" is nobody's surname, wherever names are split or shortened. A single
 * word is marked by a space behind it.
 */
export function teamName(name: string): string {
  const words = name.trim().split(/\s+/);
  return words.length > 1 ? words.join(TEAM_SPACE) : `${words[0]}${TEAM_SPACE}`;
}

/** A driver's name as he gave it. A space of that kind in it, pasted or typed by accident, would make a team of him. */
export function ownNameOf(written: unknown): string {
  return repairUtf8Mojibake(written).replaceAll(TEAM_SPACE, " ").trim();
}

export function isTeamName(name: string): boolean {
  return name.includes(TEAM_SPACE);
}

export function firstNameOf(name: unknown): string {
  return nameWords(name)[0] ?? "";
}

/** "van der Berg Jr."; in compact mode only "Berg", without accents. */
export function surnameOf(name: unknown, mode: SurnameMode = "full"): string {
  const words = nameWords(name);
  let at = words.length - 1;
  if (at < 0) return "DRV";
  const suffix = isSuffix(words[at]!) ? words[at--]! : "";
  if (at < 0) return suffix;
  if (mode === "compact") return normalizeASCII(words[at]);

  const surname = [words[at--]!];
  while (at >= 0) {
    const particleWords = at > 0 && isParticle(`${words[at - 1]} ${words[at]}`) ? 2 : 1;
    if (particleWords === 1 && !isParticle(words[at]!)) break;
    at -= particleWords;
    surname.unshift(...words.slice(at + 1, at + 1 + particleWords));
  }
  if (suffix) surname.push(suffix);
  return surname.join(" ");
}

/** Three letters of the surname; a short one is led by letters of the first name. */
export function code3Of(name: unknown): string {
  const surname = surnameOf(name, "compact");
  if (/^-+$/.test(surname)) return "---";
  const letters = lettersOf(surname).slice(0, 3);
  return (lettersOf(firstNameOf(name)).slice(0, 3 - letters.length) + letters).padEnd(3, "-");
}

/** Three letters of the first name; a short one is filled up from the surname. */
export function code3FirstOf(name: unknown): string {
  return (lettersOf(firstNameOf(name)).slice(0, 3) + lettersOf(surnameOf(name, "compact")))
    .slice(0, 3)
    .padEnd(3, "-");
}

/** Or the first name is written twice: "Al Smith" is a surname with a particle before it, like "El Amrani". */
export function isWholeName(surname: string, firstName: string): boolean {
  return `${surname} `.toUpperCase().startsWith(`${firstName} `.toUpperCase());
}

export function splitDriverName(name: unknown): SplitDriverName {
  return { first: firstNameOf(name), last: surnameOf(name) };
}

function nameWords(name: unknown): string[] {
  const written = safeDriverName(name);
  return (isTeamName(written) ? [written.trim()] : written.split(" ")).filter(Boolean);
}

function isParticle(words: string): boolean {
  return SURNAME_PARTICLES.has(normalizeASCII(words).toLowerCase());
}

function isSuffix(word: string): boolean {
  return SURNAME_SUFFIXES.has(normalizeASCII(word).toLowerCase().replaceAll(".", ""));
}

function lettersOf(text: string): string {
  return normalizeASCII(text)
    .replace(/[^A-Za-z]/g, "")
    .toUpperCase();
}

// ---- Colours: always "#" and six capital hex digits

export interface DriverColors {
  primary: string | null;
  secondary: string | null;
  tertiary: string | null;
}

export const DEFAULT_DRIVER_COLOR = "#D4D3D8";
/** The darkest shade of the graphics' own background. */
export const DEFAULT_CONTRAST_BACKGROUND = "#090715";

/** The simulator gives the pattern's number and then up to four colours. The last one may be two, with a dot between. */
export function parseDriverColors(carDesign: unknown): DriverColors {
  const [, primary, secondary, tertiary] = textOf(carDesign).split(/[,;.]/).map(normalColor);
  return { primary: primary ?? null, secondary: secondary ?? null, tertiary: tertiary ?? null };
}

/** Of WCAG 2, from 0 to 1. Anything but a colour counts as black. */
export function relativeLuminance(color: unknown): number {
  const hex = normalColor(color);
  if (!hex) return 0;
  const [red, green, blue] = [1, 3, 5].map((start) => {
    const channel = Number.parseInt(hex.slice(start, start + 2), 16) / 255;
    return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** From 1 to 21. */
export function contrastRatio(one: unknown, other: unknown): number {
  const luminances = [relativeLuminance(one), relativeLuminance(other)];
  return (Math.max(...luminances) + 0.05) / (Math.min(...luminances) + 0.05);
}

/** The car's main colour that can be read on the background. */
export function readableDriverColor(
  colors: Partial<DriverColors> | null | undefined,
  background: unknown = DEFAULT_CONTRAST_BACKGROUND,
  fallback: unknown = DEFAULT_DRIVER_COLOR,
  minimumRatio = 4.5,
): string {
  const readable = [colors?.primary, colors?.secondary]
    .map(normalColor)
    .find((color) => color && contrastRatio(color, background) >= minimumRatio);
  return readable ?? normalColor(fallback) ?? DEFAULT_DRIVER_COLOR;
}

/** For letters on a car's own colour, whichever that is: light or dark, what stands out more. */
export function letterColorOn(background: unknown): string {
  const [light, dark] = ["#FFFFFF", DEFAULT_CONTRAST_BACKGROUND];
  return contrastRatio(light, background) > contrastRatio(dark, background) ? light : dark;
}

/** The car's main colour, however dark. */
export function driverAccentColor(
  colors: Partial<DriverColors> | null | undefined,
  fallback: unknown = DEFAULT_DRIVER_COLOR,
): string {
  return (
    normalColor(colors?.primary) ??
    normalColor(colors?.secondary) ??
    normalColor(colors?.tertiary) ??
    normalColor(fallback) ??
    DEFAULT_DRIVER_COLOR
  );
}

function normalColor(value: unknown): string | null {
  const digits = textOf(value).trim().replace(/^#/, "");
  return /^[0-9A-Fa-f]{6}$/.test(digits) ? `#${digits.toUpperCase()}` : null;
}

// ---- Tyres

export const TYRE_LETTERS = ["S", "M", "H", "D", "I", "W"] as const;
export type TyreLetter = (typeof TYRE_LETTERS)[number];
/** From the index in the session's tyre list to the letter. */
export type TyreMap = Record<string, string>;

export const TYRE_TABLE: Readonly<Record<TyreLetter, Readonly<{ name: string; color: string }>>> =
  Object.freeze({
    S: Object.freeze({ name: "SOFT", color: "#FF4D4D" }),
    M: Object.freeze({ name: "MEDIUM", color: "#FFD200" }),
    H: Object.freeze({ name: "HARD", color: DEFAULT_DRIVER_COLOR }),
    D: Object.freeze({ name: "DRY", color: DEFAULT_DRIVER_COLOR }),
    I: Object.freeze({ name: "INTER", color: "#3FC56F" }),
    W: Object.freeze({ name: "WET", color: "#3D9BEA" }),
  });

const COMPOUND_WORDS: readonly [word: string, letter: TyreLetter][] = [
  ["soft", "S"],
  ["medium", "M"],
  ["hard", "H"],
  ["dry", "D"],
  ["inter", "I"],
  ["wet", "W"],
];

/** An unknown compound counts as hard. */
export function tyreLetterFromType(type: unknown): TyreLetter | "" {
  const words = String(type ?? "")
    .trim()
    .toLowerCase();
  if (words === "") return "";
  const found = COMPOUND_WORDS.find(([word]) => words.includes(word));
  return found?.[1] ?? tyreLetter(words) ?? "H";
}

type FieldReader = (row: Record<string, unknown> | null | undefined, field: string) => unknown;
const plainField: FieldReader = (row, field) => row?.[field];

export function buildTyreMap(rows: unknown = [], readField: FieldReader = plainField): TyreMap {
  const tyreMap: TyreMap = {};
  if (!Array.isArray(rows)) return tyreMap;
  for (const row of rows) {
    const index = readField(row, "TireIndex");
    const letter = tyreLetterFromType(readField(row, "TireCompoundType"));
    if (index !== undefined && index !== null && letter) tyreMap[String(index)] = letter;
  }
  return tyreMap;
}

/** A compound's index or its text. An index that the session does not list is never guessed. */
export function resolveTyreLetter(value: unknown, tyreMap?: TyreMap | null, fallback = ""): string {
  const key = String(value ?? "");
  if (tyreMap && Object.hasOwn(tyreMap, key)) return tyreLetterFromType(tyreMap[key]) || fallback;
  if (typeof value === "number" || /^\d+$/.test(key.trim())) return fallback;
  return tyreLetterFromType(value) || fallback;
}

export function tyreNameFromLetter(letter: unknown, fallback = ""): string {
  const known = tyreLetter(letter);
  return known ? TYRE_TABLE[known].name : fallback;
}

export function tyreColorFromLetter(letter: unknown, fallback = ""): string {
  const known = tyreLetter(letter);
  return known ? TYRE_TABLE[known].color : fallback;
}

function tyreLetter(value: unknown): TyreLetter | undefined {
  const letter = textOf(value).trim().toUpperCase();
  return TYRE_LETTERS.find((known) => known === letter);
}

function textOf(value: unknown): string {
  return String(value || "");
}

// ---- Publication

export function buildDriverFormat() {
  return Object.freeze({
    repairUtf8Mojibake,
    marqueFontText,
    normalizeASCII,
    safeDriverName,
    firstNameOf,
    surnameOf,
    code3Of,
    code3FirstOf,
    splitDriverName,
    parseDriverColors,
    relativeLuminance,
    contrastRatio,
    readableDriverColor,
    driverAccentColor,
    tyreLetterFromType,
    buildTyreMap,
    resolveTyreLetter,
    tyreNameFromLetter,
    tyreColorFromLetter,
  });
}

declare global {
  /** For the browser's console. */
  var IRacingDriverFormat: ReturnType<typeof buildDriverFormat>;
}
function exposeDriverFormat(): void {
  globalThis.IRacingDriverFormat = buildDriverFormat();
}
exposeDriverFormat();
