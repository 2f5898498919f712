// The sidebar's status lines: is the simulator there, and is an update on its way.

import type { UpdateStatus } from "../../contract/bridge";
import { api } from "./host";
import { t } from "./i18n";
import { showNotice } from "./notice";
import { $ } from "./page";

const sidebarState = {
  sdkConnected: false,
  isSimulated: false,
  update: null as UpdateStatus | null,
};

export function setSDK(isConnected: unknown, isSimulated = sidebarState.isSimulated): void {
  sidebarState.sdkConnected = Boolean(isConnected);
  sidebarState.isSimulated = isSimulated;
  renderSdkStatus();
}

export function setUpdate(update: UpdateStatus): void {
  sidebarState.update = update;
  renderUpdateStatus();
}

/** A click beside the one that was meant must not end a broadcast. */
export function bindQuit(): void {
  $("#btnQuit")!.addEventListener("click", () =>
    showNotice(t("sidebar.quitQuestion"), { label: t("sidebar.quit"), run: () => void api.quit() }),
  );
}

export function renderSidebar(): void {
  renderSdkStatus();
  renderUpdateStatus();
}

function renderSdkStatus(): void {
  const { sdkConnected, isSimulated } = sidebarState;
  const dot = $("#sdkDot");
  const label = $("#sdkLabel");
  if (dot) dot.className = `sdk-dot ${sdkConnected ? "on" : "off"}`;
  const connection = sdkConnected ? "iracingConnected" : "iracingDisconnected";
  if (label) label.textContent = t(`sidebar.${sdkConnected && isSimulated ? "simulated" : connection}`);
}

function renderUpdateStatus(): void {
  const line = $("#updateStatus");
  const text = sidebarState.update && updateText(sidebarState.update);
  if (!line || !text) return;
  line.textContent = text;
  line.hidden = false;
}

/** None for a state that the panel does not know: the line then keeps what it said. */
function updateText({ state, version, progress = 0, code }: UpdateStatus): string | undefined {
  if (state === "downloading") return t("sidebar.updateDownloading", { version, progress });
  if (state === "ready") return t("sidebar.updateReady", { version });
  if (state === "waiting") return t("sidebar.updateWaiting", { version });
  if (state !== "error") return undefined;
  return t(code || "updater.checkFailed", null, { fallbackKey: "updater.checkFailed" });
}
