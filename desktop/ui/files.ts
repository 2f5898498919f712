// Files go through the browser's own means: a chosen one is read here and its content handed to the host.

import type { HostAnswer, SoundFile } from "../../contract/bridge";

/** The chosen file, or none when the operator changed their mind. */
export function chooseFile(accept: string): Promise<File | undefined> {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = accept;
  return new Promise((resolve) => {
    input.addEventListener("change", () => resolve(input.files?.[0]));
    input.addEventListener("cancel", () => resolve(undefined));
    input.click();
  });
}

/** Hands a chosen sound to the host, which keeps a copy. No answer when none was chosen. */
export async function chooseSound(
  keep: (file: SoundFile) => Promise<HostAnswer<{ filePath: string }>>,
): Promise<HostAnswer<{ filePath: string }> | undefined> {
  const file = await chooseFile("audio/*");
  if (!file) return undefined;
  try {
    return await keep({ name: file.name, data: await base64(file) });
  } catch (failure) {
    return { ok: false, error: (failure as Error).message };
  }
}

export function download(fileName: string, text: string): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(new Blob([text], { type: "application/json" }));
  link.download = fileName;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
}

function base64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ""));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
