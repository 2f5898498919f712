// Reads an outline that the operator has written for a circuit, and names what is wrong with it.

import type { TrackRecord } from "../../../contract/track";
import { measureOutline } from "../../../public/js/common/track-outline";
import { writtenIn } from "../written-fields";
import { type JsonNode, type JsonRecord, parseWritten, plainValue, WrittenFault } from "../written-json";

/** Whoever changes a copy of ours has them all. */
const OTHER_FIELDS: readonly (keyof TrackRecord)[] = [
  "id",
  "name",
  "lengthM",
  "widthM",
  "viewBox",
  "offset",
  "reversed",
  "cornerNumbers",
  "cornerNames",
];

/** Throws what keeps the maps from drawing it. The `remark` is about something that does not count as it stands there. */
export function readOutline(text: string): { record: TrackRecord; remark: WrittenFault | undefined } {
  const remarks: WrittenFault[] = [];
  // A comma too many is no matter here.
  const file = parseWritten(text, () => {});
  const { path, baseline } = writtenIn(file, "{", (fault) => remarks.push(fault)).record((fields) => {
    fields.flag("clockwise");
    for (const name of OTHER_FIELDS) fields.has(name);
    return { path: fields.text("path"), baseline: fields.number("baseline", 0) };
  });
  const faultAt = (field: string, code: string) => new WrittenFault(placeOf(file, field), { code });
  if (!measureOutline(path)) {
    const isBroken = (path.match(/m/gi) ?? []).length > 1;
    throw faultAt("path", isBroken ? "map.severalLines" : "map.noLine");
  }
  if (Math.abs(baseline) > 1) remarks.push(faultAt("baseline", "map.shareOfLap"));
  return { record: plainValue(file) as TrackRecord, remark: remarks[0] };
}

const placeOf = (file: JsonNode, field: string) => (file as JsonRecord).fields.get(field)!.from;
