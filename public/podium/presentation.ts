// How the ceremony writes what the host tells it.

/** Capitals without accents. */
export function uppercase(value: unknown): string {
  return String(value ?? "")
    .normalize("NFD")
    .replace(/\p{Mark}/gu, "")
    .toUpperCase();
}

/** "Spa-Francorchamps", however it was written. */
export function trackSignature(value: unknown): string {
  return capitalized(uppercase(value));
}

/** "AJ" and "TJ" go by two initials, "Al" and "Bo" by a name. */
const INITIALS = /^([B-DF-HJ-NP-TV-XZ]{2}|[A-Z]J)$/i;

/** As it stands on the cards. */
export function writtenFirstName(name: string): string {
  return name.replace(/\p{L}+/gu, (word) => (INITIALS.test(word) ? word.toUpperCase() : capitalized(word)));
}

/** "Jean-Eric" for "JEAN-ERIC" */
function capitalized(text: string): string {
  return text.toLowerCase().replace(/\p{L}+/gu, (word) => word.charAt(0).toUpperCase() + word.slice(1));
}

/** "2024-07-21T14:00:00Z" becomes "21-07-2024", and anything that is no date becomes nothing. */
export function signatureDate(value: unknown): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})(?:[T ].*)?$/s.exec(String(value ?? "")) ?? [];
  return year ? `${day}-${month}-${year}` : "";
}
