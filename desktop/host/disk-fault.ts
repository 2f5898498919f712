// Why a file can't be read or written, in words that tell what to do about it. The system's own are for people who write programs.

import type { PanelText } from "../../contract/panel-text";

const FAULTS: Record<string, string> = {
  ENOSPC: "disk.full",
  EDQUOT: "disk.full",
  EACCES: "disk.closed",
  EBUSY: "disk.closed",
  EPERM: "disk.closed",
  EROFS: "disk.closed",
  EIO: "disk.away",
  ENOENT: "disk.away",
  ENXIO: "disk.away",
  ETIMEDOUT: "disk.away",
};

export function diskFault({ code = "", message }: NodeJS.ErrnoException): PanelText {
  return FAULTS[code] ? { code: FAULTS[code] } : { code: "disk.other", params: { reason: message } };
}
