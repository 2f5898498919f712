// This page's line to the host.

import { BRIDGE_PATH } from "../../contract/bridge";
import { connectBridge } from "./bridge";

// The page's address carries the token of this start, and the bridge asks for the same one.
const bridge = connectBridge(
  `${location.protocol === "https:" ? "wss" : "ws"}://${location.host}${BRIDGE_PATH}${location.search}`,
);

export const { api, onPresence } = bridge;
