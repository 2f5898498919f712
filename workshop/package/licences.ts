// Whatever others have made and Tarvel takes along, each part with the texts of its licence, on one page that people open from the
// start menu. It is gathered from what is really packed, and a part without its texts ends the packaging.

import { existsSync, readdirSync, readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { root } from "../setup.mjs";
import { escaped, pageOf } from "./pages";

export interface Part {
  name: string;
  version: string;
  texts: readonly string[];
  /** Libraries that its maker has built into it. */
  contains: readonly string[];
}

/** Of packages that bring none, or not all. */
const LACKING = join(root, "workshop", "package", "licences");
const IS_LICENCE = /licen[cs]e|copying|^credits\.txt$/i;
const IS_SOURCE = /\.(c|cc|h|js|ts)$/;
/** By words that only they have: many texts lack a title. */
const KINDS: [name: string, words: RegExp][] = [
  ["MIT", /Permission is hereby granted, free of charge, to any person obtaining a copy of this software/i],
  ["BSD", /Redistribution and use in source and binary forms/],
  ["Apache", /Apache License Version 2/],
  ["SIL Open Font License", /SIL OPEN FONT LICENSE Version/],
  ["CC0", /CC0 1\.0 Universal/],
  ["zlib", /This software is provided 'as-is'/],
  ["LGPL", /GNU LESSER GENERAL PUBLIC LICENSE Version/],
  ["GPL", /GNU GENERAL PUBLIC LICENSE Version/],
];
const COPYLEFT = /GNU (?:Lesser |Affero )?General Public License/gi;

/** Of the folder with the program and all that its packages bring. `node` is the package with the runtime's licence. */
export function partsIn(program: string, node: string): Part[] {
  const packages = packagesIn(join(program, "node_modules"));
  const isPacked = (name: string) => packages.some((folder) => manifestOf(folder).name === name);
  const bundled = bundledPackages().filter((name) => !isPacked(name));
  const parts = [
    { ...partOf(node), name: "Node.js" },
    { name: "NSIS", version: "", texts: lackingTexts("nsis"), contains: [] },
    ...[...packages, ...bundled.map((name) => join(root, "node_modules", name))].map((folder) =>
      partOf(folder, packages),
    ),
    ...partsWithTheirTexts(program),
  ];
  return parts.sort((one, other) => one.name.localeCompare(other.name, "en"));
}

/** A few are a sentence or two, and of no known kind. */
export function kindsOf({ texts }: Part): string {
  const all = texts.join("\n").replace(/\s+/g, " ");
  return KINDS.filter(([, words]) => words.test(all))
    .map(([name]) => name)
    .join(", ");
}

export function licencesPage(parts: readonly Part[]): string {
  const sections = parts.map((part) => {
    const { name, version, texts, contains } = part;
    const libraries = contains.length > 0 ? `<p>Built into it: ${escaped(contains.join(", "))}</p>` : "";
    const all = texts.map((text) => `<pre>${escaped(text)}</pre>`).join("\n");
    return `<details>\n<summary>${escaped(`${name} ${version}`)} <small>${kindsOf(part)}</small></summary>\n${libraries}${all}\n</details>`;
  });
  return pageOf(
    "What Tarvel is made of",
    `<h1>What Tarvel is made of</h1>\n<p>Others have made these parts of it. Open one to read its licence.</p>\n${sections.join("\n")}`,
  );
}

function partOf(folder: string, packages: readonly string[] = []): Part {
  const { name, version } = manifestOf(folder);
  const own = licencesIn(folder);
  // A part for one system leaves that to the package which asks for it.
  const asking = packages.find((other) => name in (manifestOf(other).optionalDependencies ?? {}));
  const texts = [...(own.length === 0 && asking ? licencesIn(asking) : own), ...lackingTexts(name)];
  if (texts.length === 0)
    throw new Error(`${name} has no licence: put its text into ${join(LACKING, name)}.`);
  const sources = filesIn(folder).filter((path) => IS_SOURCE.test(path));
  const named = sources.flatMap((path) => readFileSync(path, "latin1").match(COPYLEFT) ?? []);
  for (const licence of new Set(named.map((each) => each.toUpperCase()))) {
    if (!texts.some((text) => text.includes(licence)))
      throw new Error(`${name} names the ${licence}: put its text into ${join(LACKING, name)}.`);
  }
  return { name, version, texts: [...new Set(texts)], contains: librariesIn(folder) };
}

/** Typefaces, pictures, measured lines: their texts lie beside them. */
function partsWithTheirTexts(program: string): Part[] {
  const found = ["dist", "public", "assets"]
    .flatMap((part) => filesIn(join(program, part)))
    .filter((path) => IS_LICENCE.test(basename(path)));
  // What lies in several places has the same text there.
  const names = new Map(found.reverse().map((path) => [readText(path), subjectOf(path)]));
  return [...names].map(([text, name]) => ({ name, version: "", texts: [text], contains: [] }));
}

/** "LICENSE-human-model.txt" is about the human model, and one without more words about what its folder is named after. */
function subjectOf(path: string): string {
  const words = basename(path, ".txt").replace(/licen[cs]e|credits/i, "");
  const plain = (text: string) => text.replace(/[^a-z0-9]+/gi, " ").trim();
  return plain(words)
    ? plain(words).replace(/^./, (letter) => letter.toUpperCase())
    : plain(basename(dirname(path))).replace(/\b./g, (letter) => letter.toUpperCase());
}

/** Whose code the build has put into the scripts, as their maps tell. */
function bundledPackages(): string[] {
  const maps = filesIn(join(root, "dist")).filter((path) => path.endsWith(".map"));
  const sources = maps.flatMap((path): string[] => JSON.parse(readFileSync(path, "utf8")).sources);
  const names = sources.flatMap((source) => /node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(source)?.[1] ?? []);
  return [...new Set(names)];
}

/** Programs in Rust name the files of their libraries, for when they fall over. */
function librariesIn(folder: string): string[] {
  const programs = filesIn(folder).filter((path) => path.endsWith(".node"));
  const named = programs.flatMap((path) => [
    ...readFileSync(path, "latin1").matchAll(
      /\.cargo[\\/](?:registry[\\/]src|git[\\/]checkouts)[\\/](?:index[^\\/]+[\\/]([\w-]+)-\d[^\\/]*|([\w-]+)-[0-9a-f]{16})[\\/]/g,
    ),
  ]);
  return [...new Set(named.map(([, library, other]) => library ?? other!))].sort();
}

function packagesIn(folder: string): string[] {
  return readdirSync(folder)
    .filter((name) => !name.startsWith("."))
    .flatMap((name) => (name.startsWith("@") ? packagesIn(join(folder, name)) : [join(folder, name)]));
}

function manifestOf(folder: string): {
  name: string;
  version: string;
  optionalDependencies?: Record<string, string>;
} {
  return JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
}

function licencesIn(folder: string): string[] {
  return filesIn(folder)
    .filter((path) => IS_LICENCE.test(basename(path)))
    .map(readText);
}

function lackingTexts(name: string): string[] {
  return filesIn(join(LACKING, name)).map(readText);
}

function readText(path: string): string {
  return readFileSync(path, "utf8").trim();
}

function filesIn(folder: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .sort();
}
