export type IntroFamily =
  "IntroBlack" | "IntroRegular" | "IntroWide" | "IntroNumber" | "IntroDigits" | "IntroBold";

export interface Typeface<Name = string> {
  name: Name;
}

/** What a `FontFace` is made from. */
export interface Face extends FontFaceDescriptors {
  family: string;
  source: string;
}

/** Within the folder of all fonts. */
export const CHAT_FILES: readonly string[];
export const OF_FILM: readonly Typeface<IntroFamily>[];
export function facesOf(typefaces: readonly Typeface[]): Face[];
export function fontFaceRules(sheet: string): string;
