// Files go through the browser's own means: a chosen one is read here and its content handed to the host.

import { type HostAnswer, SOUND_PATH, type SoundFile } from "../../contract/bridge";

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

/** One that is dropped beside its button would open in place of the panel, or in another window. */
export function refuseDroppedFiles(): void {
  document.addEventListener("dragover", (event) => {
    if (!event.dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "none";
  });
}

/** Hands a chosen sound to the host, which keeps a copy. No answer when none was chosen. */
export async function chooseSound(
  choose: (file: SoundFile) => Promise<HostAnswer<{ filePath: string }>>,
): Promise<HostAnswer<{ filePath: string }> | undefined> {
  const file = await chooseFile("audio/*");
  if (!file) return undefined;
  if (!(await canPlay(file))) return { ok: false, code: "sound.notAudio" };
  const address = new URL(SOUND_PATH + location.search, location.origin);
  address.searchParams.set("name", file.name);
  try {
    const response = await fetch(address, { method: "POST", body: file });
    const answer: HostAnswer<SoundFile> = await response.json();
    return answer.ok ? await choose({ filePath: answer.filePath }) : answer;
  } catch (failure) {
    return { ok: false, code: "sound.notSaved", error: (failure as Error).message };
  }
}

/** Whatever its name says. */
function canPlay(file: File): Promise<boolean> {
  const sound = new Audio();
  const address = URL.createObjectURL(file);
  const answer = new Promise<boolean>((resolve) => {
    // Its length alone is known also of one whose sound is damaged.
    sound.addEventListener("canplay", () => resolve(true));
    sound.addEventListener("error", () => resolve(false));
  });
  sound.preload = "auto";
  sound.src = address;
  return answer.finally(() => URL.revokeObjectURL(address));
}

export function download(fileName: string, text: string): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(new Blob([text], { type: "application/json" }));
  link.download = fileName;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
}
