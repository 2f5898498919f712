// Settings go out as a file and come back from one.

import { expectSettings } from "../configuration";
import { chooseFile, download } from "../files";
import { api } from "../host";
import { t } from "../i18n";
import { showNotice } from "../notice";
import { $ } from "../page";

export function bindSettingsFile(onImport: () => void): void {
  let hideRefusal = () => {};
  $("#btnExport")?.addEventListener("click", exportSettings);
  $("#btnImport")?.addEventListener("click", async () => {
    const file = await chooseFile(".json,application/json");
    if (!file) return;
    hideRefusal();
    const show = expectSettings();
    // A file in the cloud or on a stick may be out of reach by now.
    const answer = await file
      .text()
      .then(api.importConfig)
      .catch(() => undefined);
    if (!answer?.ok) {
      hideRefusal = showNotice(t(answer?.code ?? "", answer?.params, { fallbackKey: "config.importFailed" }));
      return;
    }
    show(answer.config);
    onImport();
  });
}

async function exportSettings(): Promise<void> {
  const answer = await api.exportConfig().catch(() => undefined);
  if (answer?.ok) download(answer.fileName, answer.text);
}
