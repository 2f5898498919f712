// The version of an operator's own file in the session's document: by it, pages load another one as soon as it is there.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { type FoundFile, versionOf } from "./static-files";

export interface FileVersions {
  /** With the version of its file, while there is one. */
  completed(record: SessionInfoRecord): SessionInfoRecord;
  /** The file that the session has now, or none. */
  note(record: SessionInfoRecord, file: FoundFile | undefined): void;
}

export function createFileVersions(
  /** Sessions with the same one share their file. */
  keyOf: (record: SessionInfoRecord) => unknown,
  onChange: () => void,
): FileVersions {
  const versions = new Map<unknown, string | undefined>();
  return {
    completed(record) {
      const version = versions.get(keyOf(record));
      return version ? { ...record, WeekendInfo: { ...record.WeekendInfo, LogoVersion: version } } : record;
    },
    note(record, file) {
      const [key, version] = [keyOf(record), file && versionOf(file)];
      if (version === versions.get(key)) return;
      versions.set(key, version);
      onChange();
    },
  };
}
