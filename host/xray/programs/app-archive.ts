import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { AppArchiveReport } from "#common/operations/xray-operations.ts";
import { FileParts } from "./file-parts.ts";

interface Entry {
  files?: Record<string, Entry>;
  size?: number;
  /** Missing for links, and for files that lie beside the archive. */
  offset?: string;
}

const channelCall = /\bipc(?:Main|Renderer)\s*\.\s*(?:handle|handleOnce|on|once|invoke|send|sendSync)\s*\(\s*(["'`])([\w:./@-]{1,80})\1/g;
const largestModule = 20_000_000;
const mostPackages = 200;
const mostChannels = 300;

export function isAppArchive(path: string): boolean {
  return /\.asar$/i.test(path);
}

/** The archive that a program of this kind has beside it. */
export function findCompanionArchive(programPath: string): string | undefined {
  const folder = dirname(programPath);
  return ["resources/app.asar", "../Resources/app.asar", "app.asar"].map((place) => join(folder, place)).find(existsSync);
}

/** Reads the list of files, the manifest and the app's own modules, whose code stays here. */
export function readAppArchive(asarPath: string): Promise<AppArchiveReport> {
  return FileParts.read(asarPath, async (file) => {
    await checkHeader(file);
    const { getRawHeader } = await import("@electron/asar");
    const { header, headerSize } = getRawHeader(asarPath);
    const root = header as Entry;
    const textOf = async ({ size = 0, offset }: Entry) => (await file.at(8 + headerSize + Number(offset), size)).toString("utf8");

    const modules = listModules(root);
    const channels = new Set<string>();
    for (const entry of modules) {
      for (const [, , channel = ""] of (await textOf(entry)).matchAll(channelCall)) channels.add(channel);
    }
    const manifest = root.files?.["package.json"];
    return {
      ok: true,
      asarPath,
      packageJson: manifest && isReadable(manifest) ? readManifest(await textOf(manifest)) : {},
      discoveredIpcChannels: [...channels].slice(0, mostChannels),
      parsedJsModules: modules.length,
    };
  });
}

/** The library would believe any length that it finds there. */
async function checkHeader(file: FileParts): Promise<void> {
  const start = await file.at(0, Math.min(8, file.size));
  if (start.length < 8 || start.readUInt32LE() !== 4) throw new Error("This is no app archive.");
  if (8 + start.readUInt32LE(4) > file.size) throw new Error("The archive ends too early: it is damaged or not complete.");
}

function listModules(folder: Entry): Entry[] {
  return Object.entries(folder.files ?? {}).flatMap(([name, entry]) => {
    if (entry.files) return name === "node_modules" ? [] : listModules(entry);
    return /\.[cm]?js$/i.test(name) && isReadable(entry) ? [entry] : [];
  });
}

function isReadable({ size = 0, offset }: Entry): boolean {
  return offset !== undefined && size <= largestModule;
}

function readManifest(text: string): AppArchiveReport["packageJson"] {
  const { name, version, dependencies } = parseRecord(text);
  const packages = Object.entries(Object(dependencies) as Record<string, unknown>).slice(0, mostPackages);
  return {
    ...(typeof name === "string" && { name }),
    ...(typeof version === "string" && { version }),
    dependencies: Object.fromEntries(packages.map(([packageName, range]) => [packageName, String(range)])),
  };
}

function parseRecord(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text)) as Record<string, unknown>;
  } catch {
    return {};
  }
}
