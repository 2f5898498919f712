// Which anthem is a driver's. Countries are written in many ways, and the catalogue knows them all.

export const ANTHEM_CATALOG_URL = "/assets/anthems/catalog.json";

export interface AnthemCountry {
  code: string;
  name: string;
  track: string;
}

export interface AnthemTrack {
  src: string;
}

export interface AnthemCatalog {
  /** From what `normalizeCountry` makes of a name or a code to the country's code. */
  aliases: Readonly<Record<string, string>>;
  countries: Readonly<Record<string, AnthemCountry>>;
  tracks: Readonly<Record<string, AnthemTrack>>;
}

/** Without a track for a country whose anthem nobody has recorded. */
export interface Anthem {
  country: AnthemCountry;
  track: AnthemTrack | null;
}

/** The country as the driver chose it goes before the host's own guess. */
const COUNTRY_FIELDS = ["flairName", "countryName", "country", "countryCode"];

export function normalizeCountry(value: unknown): string {
  return String(value ?? "")
    .replace(/&amp;/gi, "&")
    .normalize("NFD")
    .replace(/\p{Mark}/gu, "")
    .toLowerCase()
    .replaceAll("&", "and")
    .replace(/[^a-z0-9]/g, "");
}

/** For a driver, or for the name or code of a country. */
export function resolveAnthem(catalog: AnthemCatalog, query: unknown): Anthem | null {
  const candidates =
    typeof query === "object" && query !== null
      ? COUNTRY_FIELDS.map((field) => (query as Record<string, unknown>)[field])
      : [query];
  const codes = candidates
    .map((candidate) => own(catalog.aliases, normalizeCountry(candidate)))
    .filter((code) => code !== undefined);
  // A Scot's other fields only say that he is British.
  const code = codes.find((each) => each.startsWith("GB-")) ?? codes[0];
  const country = code === undefined ? undefined : own(catalog.countries, code);
  return country ? { country, track: own(catalog.tracks, country.track) ?? null } : null;
}

export async function loadAnthemCatalog(
  fetcher: (address: string) => Promise<Response> = (address) => fetch(address),
  address = ANTHEM_CATALOG_URL,
): Promise<AnthemCatalog> {
  const response = await fetcher(address);
  if (!response.ok) throw new Error(`The catalogue of anthems could not be loaded (${response.status})`);
  return (await response.json()) as AnthemCatalog;
}

/** "constructor" is no country. */
function own<Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}
