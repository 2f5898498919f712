// The programs that people click on Windows, made on Linux. Windows warns of them until enough people have run them, unless they
// are signed: name a certificate in TARVEL_CERTIFICATE, and the file with its password in TARVEL_CERTIFICATE_PASSWORD.

import { readdirSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";
import { needCommand, root, run } from "../setup.mjs";

const ICON = join(root, "assets", "icon", "tarvel.ico");
/** Without the time of the signature it would end with its certificate. */
const { TARVEL_TIMESTAMPS = "http://timestamp.digicert.com" } = process.env;

/** Starts the program in the folder `program` beside it. */
export function writeLauncher(path: string, version: string, programArguments = ""): void {
  compile("launcher.nsi", { OUT: path, VERSION: version, ICON, ARGUMENTS: programArguments });
  signProgram(path);
}

/** Of everything in that folder. One that is made quickly is a third larger. */
export function writeInstaller(path: string, version: string, from: string, { isQuick = false } = {}): void {
  const KILOBYTES = `${Math.ceil(bytesIn(from) / 1024)}`;
  const COMPRESSOR = isQuick ? "zlib" : "/SOLID lzma";
  const given = { OUT: path, VERSION: version, ICON, FROM: from, KILOBYTES, COMPRESSOR };
  // The uninstaller is in it.
  const signing = signingOf("%1");
  compile(
    "installer.nsi",
    signing ? { ...given, SIGN: signing.map((part) => `"${part}"`).join(" ") } : given,
  );
  signProgram(path);
}

function compile(script: string, given: Record<string, string>): void {
  needCommand("makensis", "nsis");
  const definitions = Object.entries(given).map(([name, value]) => `-D${name}=${value}`);
  const status = run("makensis", ["-V2", "-WX", ...definitions, join(root, "workshop", "package", script)]);
  if (status !== 0) throw new Error(`${script} could not be compiled.`);
}

function signProgram(path: string): void {
  const signing = signingOf(path);
  if (!signing) return;
  needCommand("osslsigncode");
  if (run(signing[0]!, signing.slice(1)) !== 0) throw new Error(`${path} could not be signed.`);
  renameSync(`${path}.signed`, path);
}

/** The command that writes the signed program beside the other. */
function signingOf(path: string): string[] | undefined {
  const { TARVEL_CERTIFICATE: certificate, TARVEL_CERTIFICATE_PASSWORD: password } = process.env;
  if (!certificate) return undefined;
  const secret = password ? ["-readpass", password] : [];
  const time = TARVEL_TIMESTAMPS ? ["-ts", TARVEL_TIMESTAMPS] : [];
  const given = ["-pkcs12", certificate, ...secret, "-h", "sha256", "-n", "Tarvel", ...time];
  return ["osslsigncode", "sign", ...given, "-in", path, "-out", `${path}.signed`];
}

function bytesIn(folder: string): number {
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .map((name) => statSync(join(folder, name)))
    .reduce((sum, { size }) => sum + size, 0);
}
