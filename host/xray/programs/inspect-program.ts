import { readdir, realpath } from "node:fs/promises";
import { dirname } from "node:path";
import type { AppArchiveReport, ProgramReport } from "#common/operations/xray-operations.ts";
import { findCompanionArchive, isAppArchive, readAppArchive } from "./app-archive.ts";
import { FileParts } from "./file-parts.ts";
import { findFrameworkHints } from "./framework-hints.ts";
import { readProgramHeaders } from "./program-headers.ts";

export interface ProgramReports {
  peReport?: ProgramReport;
  asarReport?: AppArchiveReport;
}

/** What can be told of the program and of the app archive beside it. Rejects when that is nothing. */
export async function inspectProgram(targetPath: string): Promise<ProgramReports> {
  if (isAppArchive(targetPath)) return { asarReport: await readAppArchive(targetPath) };
  const program = await realpath(targetPath).catch(() => targetPath);
  const archivePath = findCompanionArchive(program);
  const [headers, archive] = await Promise.allSettled([readProgram(program), archivePath ? readAppArchive(archivePath) : undefined]);
  const asarReport = archive.status === "fulfilled" ? archive.value : undefined;
  if (headers.status === "rejected" && !asarReport) throw headers.reason;
  return { ...(headers.status === "fulfilled" && { peReport: headers.value }), ...(asarReport && { asarReport }) };
}

export async function readProgram(path: string): Promise<ProgramReport> {
  const { importedLibraries, isManaged, ...headers } = await FileParts.read(path, readProgramHeaders);
  // Where all programs of a machine lie together, other files belong to others.
  const beside = (await readdir(dirname(path)).catch(() => [])).filter((name) => /\.(?:so|dll|pak|dylib)\b/i.test(name));
  return {
    ok: true, source: path, ...headers, importedDlls: importedLibraries,
    frameworkHints: findFrameworkHints([...importedLibraries, ...beside], isManaged),
  };
}
