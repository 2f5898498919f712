// Where the browser keeps the pages for a host that can't give its own.

import { PANEL_PATH } from "../../contract/bridge";

export const WAITING_PAGES = { hangs: PANEL_PATH, hasEnded: `${PANEL_PATH}ended` } as const;
