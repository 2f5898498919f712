// The typefaces, by what they are for. Each brings its own width, and its weight where none is asked for, so that styles and
// the canvas that measures texts need no more than its name. The build makes `@font-face` rules of the first two tables, and
// puts them in front of type.css and podium-type.css. The opening film loads its own when it is prepared.

/** A typeface comes in one file for each group of letters. */
const MONA_SANS = {
  latin: "mona-sans/mona-sans-latin-wdth-normal",
  latinExtended: "mona-sans/mona-sans-latin-ext-wdth-normal",
  vietnamese: "mona-sans/mona-sans-vietnamese-wdth-normal",
};
const KAUSHAN_SCRIPT = {
  latin: "kaushan-script/kaushan-script-latin-400-normal",
  latinExtended: "kaushan-script/kaushan-script-latin-ext-400-normal",
};
const INTER = {
  latin: "inter/inter-latin-wght-normal",
  latinExtended: "inter/inter-latin-ext-wght-normal",
  vietnamese: "inter/inter-vietnamese-wght-normal",
};
/** For the chat, whose page can't load them from here: the host puts them into it, in the usual width alone. */
export const CHAT_FILES = ["latin", "latin-ext", "vietnamese"].map(
  (letters) => `mona-sans/mona-sans-${letters}-wght-normal.woff2`,
);
export const FONT_FILES = [
  ...[MONA_SANS, KAUSHAN_SCRIPT, INTER].flatMap((files) =>
    Object.values(files).map((file) => `${file}.woff2`),
  ),
  ...CHAT_FILES,
];

/** For figures and fixed words. */
const LATIN_ONLY = { latin: MONA_SANS.latin };
const LATIN_AND_EXTENDED = { latin: MONA_SANS.latin, latinExtended: MONA_SANS.latinExtended };

const OF_GRAPHICS = [
  // Surnames in rows and cards, in capitals.
  { name: "Tarvel Name", files: MONA_SANS, width: "80%", weight: "800 900" },
  // Gaps, lap times, clocks.
  { name: "Tarvel Number", files: MONA_SANS, width: "112%", weight: "400 700" },
  // Places, small car numbers.
  { name: "Tarvel Position", files: MONA_SANS, width: "100%", weight: "700 900" },
  // Labels, captions.
  { name: "Tarvel Text", files: MONA_SANS, width: "100%", weight: "400 700" },
  // Full-screen titles, "REPLAY", big numbers.
  { name: "Tarvel Title", files: MONA_SANS, width: "125%", weight: "900" },
  // First names and signatures, sparingly.
  { name: "Tarvel Script", files: KAUSHAN_SCRIPT },

  // The card that opens a lap of a highlights reel.
  { name: "Replay LAP", files: LATIN_ONLY, width: "125%", weight: "900" },
  { name: "Replay Number", files: LATIN_ONLY, width: "125%", weight: "900" },

  // Gaps that share a narrow column with names; ask for them as var(--gap-face), and without kerning.
  // A running gap must stand still, but the face draws a 2 narrower than an 8, and its figures of one width have slashed
  // zeros. So each digit has a width at which it is as wide as a 0; only the 1 stays too narrow. They are typefaces of
  // their own, since within one the browser chooses a single width for the whole text.
  { name: "Tarvel Gap", files: LATIN_ONLY, width: "75%", weight: "400 700", letters: "U+0020-007E" },
  { name: "Tarvel Gap 4689", files: LATIN_ONLY, width: "76.5%", weight: "400 700", letters: digits("4689") },
  { name: "Tarvel Gap 35", files: LATIN_ONLY, width: "79.5%", weight: "400 700", letters: digits("35") },
  { name: "Tarvel Gap 27", files: LATIN_ONLY, width: "82%", weight: "400 700", letters: digits("27") },
];

// The graphics do without these: a page loads everything that its style sheet declares, and there are fifty of them.
const OF_PODIUM = [
  // Its cards, and what is printed there.
  { name: "PodiumRegular", files: MONA_SANS, width: "100%", weight: "400 500" },
  { name: "PodiumSemi", files: MONA_SANS, width: "80% 100%", weight: "600 800" },
  { name: "PodiumNumbers", files: MONA_SANS, width: "92%", weight: "700" },
  // Its large screen.
  { name: "PodiumEvent", files: MONA_SANS, width: "125%", weight: "800 900" },
  // The winner's signature.
  { name: "PodiumScript", files: KAUSHAN_SCRIPT, weight: "400" },
  // The television in its red room.
  { name: "ScreenBrand", files: MONA_SANS, width: "80%", weight: "300 400" },
  // Walls, and names on cloth.
  { name: "RoomSans", files: INTER, weight: "400 500" },
  { name: "RacewearName", files: INTER, weight: "500" },
];

export const OF_FILM = [
  { name: "IntroBlack", files: LATIN_AND_EXTENDED, width: "125%", weight: "900" },
  { name: "IntroRegular", files: LATIN_AND_EXTENDED, width: "125%", weight: "400" },
  { name: "IntroWide", files: LATIN_AND_EXTENDED, width: "125%", weight: "700" },
  { name: "IntroNumber", files: LATIN_AND_EXTENDED, width: "112%", weight: "700" },
  { name: "IntroDigits", files: LATIN_AND_EXTENDED, width: "80%", weight: "800" },
  { name: "IntroBold", files: LATIN_AND_EXTENDED, width: "112%", weight: "600" },
];

/** Which letters a file holds, as its maker says. */
const LETTERS = {
  latin:
    "U+0000-00FF, U+0131, U+0152-0153, U+02BB-02BC, U+02C6, U+02DA, U+02DC, U+0304, U+0308, U+0329, U+2000-206F, U+20AC, U+2122, U+2191, U+2193, U+2212, U+2215, U+FEFF, U+FFFD",
  latinExtended:
    "U+0100-02BA, U+02BD-02C5, U+02C7-02CC, U+02CE-02D7, U+02DD-02FF, U+0304, U+0308, U+0329, U+1D00-1DBF, U+1E00-1E9F, U+1EF2-1EFF, U+2020, U+20A0-20AB, U+20AD-20C0, U+2113, U+2C60-2C7F, U+A720-A7FF",
  vietnamese:
    "U+0102-0103, U+0110-0111, U+0128-0129, U+0168-0169, U+01A0-01A1, U+01AF-01B0, U+0300-0301, U+0303-0304, U+0308-0309, U+0323, U+0329, U+1EA0-1EF9, U+20AB",
};

const SHEETS = { "type.css": OF_GRAPHICS, "podium-type.css": OF_PODIUM };

export function fontFaceRules(sheet) {
  const rules = facesOf(SHEETS[sheet]).map(
    ({ family, source, stretch, weight, unicodeRange }) => `
@font-face {
  font-family: "${family}";
  src: ${source};
  font-stretch: ${stretch};
  font-weight: ${weight};
  font-display: block;
  unicode-range: ${unicodeRange};
}
`,
  );
  return rules.join("");
}

/** One for each file, in the words of `FontFace`. */
export function facesOf(typefaces) {
  return typefaces.flatMap(({ name, files, width = "normal", weight = "normal", letters }) =>
    Object.entries(files).map(([group, file]) => ({
      family: name,
      source: `url("/fonts/${file}.woff2") format("woff2")`,
      stretch: width,
      weight,
      unicodeRange: letters ?? LETTERS[group],
    })),
  );
}

function digits(which) {
  return [...which].map((digit) => `U+003${digit}`).join(", ");
}
