import { createWriteStream } from "node:fs";
import { mkdir, rm, stat, statfs } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, sep } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { fileURLToPath } from "node:url";
import { claimFreeName } from "../browser/claim-free-name.ts";
import { safeFileName } from "../browser/safe-file-name.ts";
import { realPathOf } from "../projects/path-in-folder.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";

/** Left for everything else on the disk. */
const reservedBytes = 512 * 1024 * 1024;

/** A large file comes in pieces of some kilobytes: written one by one they would take several times as long. */
const bytesAtOnce = 4 * 1024 * 1024;

interface MediaFolders {
  attachments: string;
  downloads: string;
  bots: string;
  projects: Pick<ProjectRegistry, "folderWithin">;
}

export interface OpenedFile {
  path: string;
  size: number;
  changedAt: Date;
}

/** The files of messages and bots, and those that the owner has opened to the studio: downloads and projects. */
export class MediaFiles {
  readonly #folders: MediaFolders;

  constructor(folders: MediaFolders) {
    this.#folders = folders;
  }

  /** Answers the file's path. What didn't arrive whole is not kept. */
  async save(name: string, content: Readable, size: number): Promise<string> {
    const folder = this.#folders.attachments;
    await mkdir(folder, { recursive: true });
    const { bavail, bsize } = await statfs(folder);
    if (size > bavail * bsize - reservedBytes) throw new Error("There is not enough room on the disk.");
    const path = await claimFreeName(folder, safeFileName(name));
    try {
      await pipeline(content, createWriteStream(path, { highWaterMark: bytesAtOnce }));
      return path;
    } catch (error) {
      await rm(path, { force: true });
      throw error;
    }
  }

  /** Takes a path or a "file://" address. Null for what isn't there, and for what the owner hasn't opened. */
  async find(place: string): Promise<OpenedFile | null> {
    const path = realPathOf(pathOf(place));
    if (!path || !this.#isOpened(path)) return null;
    const stats = await stat(path);
    return stats.isFile() ? { path, size: stats.size, changedAt: stats.mtime } : null;
  }

  #isOpened(path: string): boolean {
    const { attachments, downloads, bots, projects } = this.#folders;
    if ([attachments, downloads, bots].some((folder) => path.startsWith(`${realPathOf(folder)}${sep}`))) return true;
    try {
      return join(projects.folderWithin(dirname(path)), basename(path)) === path;
    } catch {
      return false;
    }
  }
}

/** "" for what names no place on this machine. */
function pathOf(place: string): string {
  try {
    const path = /^file:/i.test(place) ? fileURLToPath(place) : place;
    // Only to look at a path on another machine, Windows signs in there.
    const isElsewhere = /^[\\/]{2}/.test(path);
    return isAbsolute(path) && !isElsewhere && !path.includes("\0") ? path : "";
  } catch {
    return "";
  }
}
