// The operations of the core, by the names under which graphics import them.
export type { DriverColors, SplitDriverName, SurnameMode, TyreLetter, TyreMap } from "./driver-format-core";
export {
  buildTyreMap,
  code3FirstOf,
  code3Of,
  contrastRatio,
  driverAccentColor,
  firstNameOf,
  marqueFontText,
  normalizeASCII,
  parseDriverColors,
  readableDriverColor,
  relativeLuminance,
  repairUtf8Mojibake,
  resolveTyreLetter,
  safeDriverName,
  splitDriverName,
  surnameOf,
  tyreColorFromLetter,
  tyreLetterFromType,
  tyreNameFromLetter,
} from "./driver-format-core";
