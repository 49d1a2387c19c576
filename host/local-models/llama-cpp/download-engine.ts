/*
 * Downloads an engine build that fits this machine, checks it, and puts it in place of the old
 * one. The builds are tried in the order in which they are listed: each is streamed to disk while
 * its digest is computed, unpacked, and asked what it can do. All of this happens in a workshop
 * folder beside the target, which is removed at the end whatever the outcome. The target is
 * touched only after a build has run and knows the flag that the engine is later started with.
 */
import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { createWriteStream } from "node:fs";
import { mkdir, readdir, rename, rm, statfs } from "node:fs/promises";
import { join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { promisify } from "node:util";
import type { EngineSetupProgress } from "#common/operations/local-model-operations.ts";
import { listEngineBuilds, type EngineBuild } from "./engine-releases.ts";
import { inspectEngine, type EngineProgram } from "./inspect-engine.ts";

const programName = process.platform === "win32" ? "llama-server.exe" : "llama-server";

/** The archive and what comes out of it, side by side. */
const roomForUnpacking = 4;
/**
 * Shared by the check before the download, a write that fails, and an unpacking program that
 * reports a full disk.
 */
const noRoom = "There is not enough room on the disk for the engine.";

export interface EngineDownload {
  releases: string;
  /** Where the program goes. What it held before is replaced once the new one runs. */
  target: string;
  /**
   * Ends the request for the list and the download. Unpacking and the trial run don't look at it.
   */
  signal: AbortSignal;
  onProgress(progress: EngineSetupProgress): void;
  /** Called before the old program goes. */
  release(): Promise<void>;
}

/** Where a download lies until it has proved itself. */
export function workshopOf(target: string): string {
  // A sibling of the target, so the final rename stays on the same file system.
  return `${target}.new`;
}

/** Brings the engine here from its official releases. Nothing of a file runs before its digest was found right. */
export async function downloadEngine({ releases, target, signal, onProgress, release }: EngineDownload): Promise<EngineProgram> {
  const workshop = workshopOf(target);
  try {
    for (const build of await listEngineBuilds(releases, signal)) {
      await rm(join(workshop, "unpacked"), { recursive: true, force: true });
      // This also creates the workshop itself, which fetchBuild needs to measure the free space
      // and to write the archive.
      await mkdir(join(workshop, "unpacked"), { recursive: true });
      const archive = await fetchBuild(build, workshop, signal, onProgress);
      onProgress({ percent: 92, detail: `Unpacking ${build.name}...` });
      await unpack(archive, join(workshop, "unpacked"));
      const path = await findProgramIn(join(workshop, "unpacked"));
      const program = path && (await inspectEngine(join(workshop, "unpacked", path)));
      // A build that runs but lacks "--cpu-moe" is passed over too, because EngineServer always
      // starts the engine with that flag.
      if (!program || !program.hasCpuMoeFlag) continue;
      // The order matters: if release() rejects, the old program is still there, and the target
      // must be gone before the rename.
      await release();
      await rm(target, { recursive: true, force: true });
      await rename(join(workshop, "unpacked"), target);
      // The inspected path pointed into the workshop, so it is replaced by the same relative path
      // under the target.
      return { ...program, path: join(target, path) };
    }
    throw new Error("The engine's official builds don't run on this computer.");
  } catch (error) {
    // The errors made below with the noRoom text carry no code and pass through unchanged.
    throw (error as NodeJS.ErrnoException).code === "ENOSPC" ? new Error(noRoom, { cause: error }) : error;
  } finally {
    await rm(workshop, { recursive: true, force: true });
  }
}

/** Gives back the path of the checked archive. */
async function fetchBuild(
  { name, size, sha256, address }: EngineBuild, folder: string, signal: AbortSignal, onProgress: EngineDownload["onProgress"],
): Promise<string> {
  // Throwing ends the whole install; the next build isn't tried. The same holds for a wrong digest
  // or a broken download.
  if (!sha256) throw new Error(`The release names no digest for ${name}, so it can't be checked and was not installed.`);
  // Counts only the blocks that an ordinary user may fill. An archive of 100 MB needs 400 MB free.
  const { bavail, bsize } = await statfs(folder);
  if (bavail * bsize < roomForUnpacking * size) throw new Error(noRoom);

  // The release schema allows no slashes in a name, so the file stays within the folder.
  const path = join(folder, name);
  const hash = createHash("sha256");
  let received = 0;
  let percent = 0;
  const response = await fetch(address, { signal });
  if (!response.ok || !response.body) throw new Error(`The download of ${name} was refused with status ${response.status}.`);
  try {
    // Each piece is hashed and counted on its way to the disk, so the archive needn't be read
    // again or held in memory.
    await pipeline(Readable.fromWeb(response.body as ReadableStream<Uint8Array>), async function* (pieces) {
      for await (const piece of pieces as AsyncIterable<Uint8Array>) {
        hash.update(piece);
        received += piece.length;
        // The download fills the range from 10 to 90 percent: half of the file gives 10 + 40 = 50.
        const reached = 10 + Math.round((80 * received) / size);
        if (reached > percent) onProgress({ percent: reached, detail: `Downloading ${name} (${inMb(received)} / ${inMb(size)} MB)` });
        percent = reached;
        yield piece;
      }
    }, createWriteStream(path));
  } catch (error) {
    // These two pass unwrapped. An abort stays recognisable to the caller, and downloadEngine
    // looks for the ENOSPC code on the error itself, not on its cause.
    if (signal.aborted || (error as NodeJS.ErrnoException).code === "ENOSPC") throw error;
    throw new Error("The engine's download broke off. Try again.", { cause: error });
  }
  // Checked before the digest, so that a file cut short asks for another try instead of being
  // called the wrong file.
  if (received < size) throw new Error("The engine's download broke off. Try again.");
  // Both sides are lower-case hexadecimal; toBuild has already converted the listed digest.
  if (hash.digest("hex") !== sha256) {
    throw new Error(`${name} is not the file that the release describes. It was deleted, and nothing of it ran.`);
  }
  return path;
}

/** With the system's own programs: Windows and macOS have a "tar" that reads both kinds of archive. */
async function unpack(archive: string, folder: string): Promise<void> {
  // The usual tar on Linux reads no zip files, so those go to unzip.
  const [program, args] = process.platform === "linux" && archive.endsWith(".zip")
    ? ["unzip", ["-q", archive, "-d", folder]] as const
    : [systemTar(), ["-xf", archive, "-C", folder]] as const;
  try {
    await promisify(execFile)(program, args, { windowsHide: true });
  } catch (error) {
    const { stderr = "", message } = error as Error & { stderr?: string };
    // A full disk shows up here only in the text that the program printed, as the error's code is
    // its exit status. If it printed nothing, the error's own message is used.
    throw new Error(/no space left/i.test(stderr) ? noRoom : `The engine could not be unpacked: ${stderr.trim() || message}`, { cause: error });
  }
}

/** Others on the path, such as Git's, don't read every archive. */
function systemTar(): string {
  return process.platform === "win32" ? join(process.env["SystemRoot"] ?? "C:\\Windows", "System32", "tar.exe") : "tar";
}

/** Its path within the folder. */
export async function findProgramIn(folder: string): Promise<string | undefined> {
  // A folder that is missing or can't be read gives undefined, like one without the program.
  const files = await readdir(folder, { recursive: true }).catch(() => []);
  // Compares only the last part of the path and splits at both kinds of slash, since Windows lists
  // subfolders with backslashes.
  return files.find((path) => path.split(/[\\/]/).at(-1) === programName);
}

function inMb(bytes: number): number {
  return Math.round(bytes / 1e6);
}
