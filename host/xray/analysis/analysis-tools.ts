/*
 * Offers tools that take the path of a file and answer with a few lines of plain text on how it is
 * built. The readers behind them do the parsing; for native programs and app archives the text is
 * put together here from selected fields. An empty list is either told in words or its line left
 * out, so that the reader can tell "none" from a gap.
 */
import { readAppArchive } from "../programs/app-archive.ts";
import { readProgram } from "../programs/inspect-program.ts";
import { describeDatabase } from "./describe-database.ts";
import { describePackage } from "./describe-package.ts";
import { describeWasm } from "./describe-wasm.ts";

interface AnalysisTool {
  name: string;
  /** The first 140 characters reach the model, and searches find the tool by the words in it. */
  description: string;
  /**
   * Gets a path as the caller named it. What a reader throws about a missing or unreadable file
   * passes through to the caller.
   */
  describe(path: string): Promise<string>;
}

/** They tell how a file is built, never what it holds: any file on the machine can be named. */
export const analysisTools: readonly AnalysisTool[] = [
  {
    name: "binary_overview",
    description: "Native program or library (exe, dll, pe, elf, so): architecture, subsystem, imported libraries, frameworks.",
    describe: describeProgram,
  },
  {
    name: "inspect_app_archive",
    description: "Electron app archive (asar): its packages, number of modules and IPC channels.",
    describe: describeAppArchive,
  },
  {
    name: "inspect_sqlite_database",
    description: "SQLite database (sqlite, db): tables, columns, keys and how they belong together. Never rows.",
    describe: describeDatabase,
  },
  {
    name: "inspect_wasm_artifact",
    description: "WebAssembly module (wasm): what it imports and exports.",
    describe: describeWasm,
  },
  {
    name: "inspect_zip_package",
    description: "Zip package, phone app or document (zip, apk, jar, ipa, xpi, vsix, docx, xlsx, pptx): what kind it is, its kinds of files and native libraries.",
    describe: describePackage,
  },
];

async function describeProgram(path: string): Promise<string> {
  const { format, architecture, subsystem, frameworkHints, importedDlls } = await readProgram(path);
  // With no known framework the second entry is `false` and the filter drops its line. Imports
  // keep theirs even when there are none.
  return [
    `${format} program for ${architecture}, ${subsystem}`,
    frameworkHints.length > 0 && `Made with: ${frameworkHints.join(", ")}`,
    importedDlls.length > 0 ? `Imports ${importedDlls.length} libraries: ${importedDlls.join(", ")}` : "Imports no libraries",
  ].filter(Boolean).join("\n");
}

async function describeAppArchive(path: string): Promise<string> {
  const { packageJson, discoveredIpcChannels, parsedJsModules } = await readAppArchive(path);
  // An archive's package file may lack any of these. Without a version the first line would end in
  // a space, which `trimEnd` removes.
  const { name = "without a name", version = "", dependencies = {} } = packageJson;
  return [
    `App archive of "${name}" ${version}`.trimEnd(),
    `${parsedJsModules} modules of its own`,
    `Packages: ${Object.keys(dependencies).join(", ") || "none"}`,
    `IPC channels: ${discoveredIpcChannels.join(", ") || "none found"}`,
  ].join("\n");
}
