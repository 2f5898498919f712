/*
 * Compares the first two bytes of each file with one MP3 frame header, so a leading ID3 tag fails
 * too; comparing lists makes a failure name the files.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { INCLUDED_SOUNDS } from "../../contract/configuration";

const ANTHEMS = "public/podium/anthems";
const FRAME = 0xfffb;

test("every sound begins with a whole frame: OBS up to version 30 hears nothing of an anthem that doesn't", () => {
  const anthems = readdirSync(ANTHEMS).filter((file) => file.endsWith(".mp3"));
  const sounds = [...Object.values(INCLUDED_SOUNDS), ...anthems.map((file) => `${ANTHEMS}/${file}`)];
  expect(sounds.filter((file) => readFileSync(file).readUInt16BE() !== FRAME)).toEqual([]);
});
