// Settings go out as a file and come back from one.

import type { HostAnswer } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import { applyUI } from "../configuration";
import { chooseFile, download } from "../files";
import { api } from "../host";
import { t } from "../i18n";
import { showNotice } from "../notice";
import { $ } from "../page";

export function bindSettingsFile(onImport: () => void): void {
  $("#btnExport")?.addEventListener("click", exportSettings);
  $("#btnImport")?.addEventListener("click", async () => {
    const file = await chooseFile(".json,application/json");
    if (!file) return;
    const answer = await api
      .importConfig(await file.text())
      .catch((): HostAnswer<{ config: Configuration; keptAs: string }> => ({ ok: false }));
    if (!answer.ok || !answer.config) {
      const { code, params } = answer as { code?: string; params?: Record<string, unknown> };
      showNotice(t(code ?? "", params, { fallbackKey: "config.importFailed" }));
      return;
    }
    applyUI(answer.config);
    // Most of what has changed is on other pages than the one in view.
    showNotice(t("config.imported", { file: answer.keptAs }));
    onImport();
  });
}

async function exportSettings(): Promise<void> {
  const answer = await api.exportConfig().catch(() => undefined);
  if (answer?.ok) download(answer.fileName, answer.text);
}
