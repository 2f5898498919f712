// Whoever moves a file hardly thinks of the documents that send people there.

import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";

const ROOT = join(import.meta.dirname, "..");
const FOLDERS = ["assets", "contract", "desktop", "docs", "public", "tests", "workshop"];
const FILES = [
  ...readdirSync(ROOT),
  ...FOLDERS.flatMap((folder) =>
    readdirSync(join(ROOT, folder), { recursive: true }).map((path) => join(folder, String(path))),
  ),
].map((path) => `/${path.replaceAll("\\", "/")}`);

const isFile = (name: string) =>
  /^[\w./-]+$/.test(name) && /\w\/|\w\.(ts|mjs|css|html|tsv|md|cmd)$/.test(name);
/** What operators put into the data folder, and what commands write. */
const IS_ELSEWHERE = /^(seasons|logos|shots)\//;

test.each([
  "README.md",
  "CHANGING.md",
  "CONTRIBUTING.md",
  "desktop/README.md",
  "workshop/README.md",
  ...readdirSync(join(ROOT, "docs"))
    .filter((name) => name.endsWith(".md"))
    .map((name) => `docs/${name}`),
])("%s names only files that are there", (document) => {
  const text = readFileSync(join(ROOT, document), "utf8").replace(/```[\s\S]*?```/g, "");
  const named = [...text.matchAll(/`([^`\n]+)`/g)].map(([, name]) => name!);
  const linked = [...text.matchAll(/\]\(([^)]+)\)/g)].map(([, address]) => address!);
  const missing = [
    ...named.filter((name) => isFile(name) && !IS_ELSEWHERE.test(name) && !isThere(name)),
    ...linked.filter((address) => !address.startsWith("https:") && !leadsTo(document, address)),
  ];
  expect(missing).toEqual([]);
});

/** Capitals stand for any name, as in `NAME-app.ts`. Names may leave out the folders that the text is about. */
function isThere(name: string): boolean {
  const path = name
    .replace(/\/$/, "")
    .replaceAll(".", "\\.")
    .replace(/\b[A-Z]{2,}\b/g, "[^/]+");
  const ending = new RegExp(`/${path}$`);
  return FILES.some((file) => ending.test(file));
}

function leadsTo(document: string, address: string): boolean {
  const [path, heading] = address.split("#");
  const file = path ? join(document, "..", path) : document;
  if (!FILES.includes(`/${file.replaceAll("\\", "/")}`)) return false;
  if (!heading) return true;
  const headings = readFileSync(join(ROOT, file), "utf8").matchAll(/^#+ (.+)$/gm);
  return [...headings].some(([, title]) => title!.toLowerCase().replaceAll(" ", "-") === heading);
}
