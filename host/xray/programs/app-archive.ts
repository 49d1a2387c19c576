import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { AppArchiveReport } from "#common/operations/xray-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { readJsonRecord } from "../../data/read-json-record.ts";
import { FileParts, longestPart } from "./file-parts.ts";

interface Entry {
  /** A damaged list may hold anything. */
  files?: Record<string, Entry | null>;
  size?: number;
  /** Missing for links, and for files that lie beside the archive. */
  offset?: string;
}

const channelCall = /\bipc(?:Main|Renderer)\s*\.\s*(?:handle|handleOnce|on|once|invoke|send|sendSync)\s*\(\s*(["'`])([\w:./@-]{1,80})\1/g;
const packageName = /^(?:@[\w.~-]+\/)?[\w.~-]{1,100}$/;
const longestList = 50_000_000;
/** A list can name the same part of the file a thousand times. */
const mostRead = 200_000_000;
const mostPackages = 200;
const longestText = 100;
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
    const { root, filesStart } = await readList(file, asarPath);
    const textOf = async ({ size = 0, offset }: Entry) => (await file.at(filesStart + Number(offset), size)).toString("utf8");

    const channels = new Set<string>();
    let [parsedJsModules, bytesRead] = [0, 0];
    for (const entry of listModules(root)) {
      bytesRead += entry.size ?? 0;
      if (bytesRead > mostRead) break;
      for (const [, , channel = ""] of (await textOf(entry)).matchAll(channelCall)) channels.add(channel);
      parsedJsModules += 1;
    }
    const manifest = root.files?.["package.json"];
    return {
      ok: true,
      asarPath,
      packageJson: manifest && isReadable(manifest) ? readManifest(await textOf(manifest)) : {},
      discoveredIpcChannels: [...channels].slice(0, mostChannels),
      parsedJsModules,
    };
  });
}

async function readList(file: FileParts, asarPath: string): Promise<{ root: Entry; filesStart: number }> {
  const start = await file.at(0, Math.min(8, file.size));
  if (start.length < 8 || start.readUInt32LE() !== 4) throw new Error("This is no app archive.");
  const length = start.readUInt32LE(4);
  if (8 + length > file.size) throw new Error("The archive ends too early: it is damaged or not complete.");
  const { getRawHeader } = await import("@electron/asar");
  try {
    // The library would believe any length that it finds there.
    if (length > longestList) throw new RangeError("The list is too long.");
    const { header, headerSize } = getRawHeader(asarPath);
    return { root: Object(header) as Entry, filesStart: 8 + headerSize };
  } catch (error) {
    throw new Error("The archive's list of files is damaged.", { cause: error });
  }
}

function listModules(root: Entry): Entry[] {
  const modules: Entry[] = [];
  const folders = [root];
  // It grows meanwhile: folders may lie in each other deeper than calls can.
  for (const folder of folders) {
    for (const [name, entry] of Object.entries(folder.files ?? {})) {
      if (entry?.files) {
        if (name !== "node_modules") folders.push(entry);
      } else if (entry && /\.[cm]?js$/i.test(name) && isReadable(entry)) {
        modules.push(entry);
      }
    }
  }
  return modules;
}

function isReadable({ size = 0, offset }: Entry): boolean {
  return offset !== undefined && size <= longestPart;
}

function readManifest(text: string): AppArchiveReport["packageJson"] {
  const { name, version, dependencies } = readJsonRecord(text) ?? {};
  // Anything could stand there, whole pages for a model to read.
  const packages = Object.entries(Object(dependencies) as Record<string, unknown>).filter(([dependency]) => packageName.test(dependency));
  return {
    ...(typeof name === "string" && { name: shorten(name, longestText) }),
    ...(typeof version === "string" && { version: shorten(version, longestText) }),
    dependencies: Object.fromEntries(packages.slice(0, mostPackages).map(([dependency, range]) => [dependency, shorten(String(range), longestText)])),
  };
}
