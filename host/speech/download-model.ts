/*
 * Downloads the files of a model one after another, continuing partial ones, and checks each
 * against the repository's own description. `listFiles` supplies exact sizes and, where offered,
 * digests; `fetchFile` brings a file to its full size; then its content is checked. Progress is
 * one running sum over all files, starting with what is already on the disk. The file list is
 * written last, so it appears only after every file has passed.
 */
import { createWriteStream } from "node:fs";
import { mkdir, rm, stat, statfs } from "node:fs/promises";
import { dirname, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { z } from "zod";
import { digestOf, isAsDescribed, writeFileList, type ModelFile } from "./model-files.ts";

export interface ModelSource {
  repository: string;
  files: readonly string[];
  /** About; the repository tells the exact size when the download begins. */
  bytes: number;
}

/** Large files name the digest of what they hold. */
const fileListSchema = z.array(z.object({ path: z.string(), size: z.number(), lfs: z.object({ oid: z.string() }).optional() }));

export interface ModelDownload {
  source: ModelSource;
  repositories: string;
  /** What is there of an earlier try is taken on. */
  folder: string;
  signal: AbortSignal;
  /**
   * The first number is the total so far, not the latest piece. It can go down when a file has to
   * start over.
   */
  onProgress(receivedBytes: number, bytes: number): void;
}

const brokeOff = "The download broke off. What has come is kept: start it again, and it goes on from there.";

/** Finishes when all files are there, each as the repository describes it. */
export async function downloadModel({ source, repositories, folder, signal, onProgress }: ModelDownload): Promise<void> {
  const files = await listFiles(repositories, source, signal);
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  // A file that is longer than described counts only up to its proper size, so the sum can't
  // exceed the total.
  const here = await Promise.all(files.map(({ path, size }) => sizeOf(join(folder, path)).then((present) => Math.min(present, size))));
  let receivedBytes = here.reduce((sum, size) => sum + size, 0);
  // The folder has to exist by now: missing files count as 0 bytes, but this call fails without
  // the folder.
  const { bavail, bsize } = await statfs(folder);
  // Only the rest has to fit: with 4 GB in all and 1 GB present, 3 GB must be free.
  if (bavail * bsize < bytes - receivedBytes) throw new Error(`There is not enough room on the disk: this needs ${inMb(bytes - receivedBytes)} MB more.`);

  onProgress(receivedBytes, bytes);
  for (const file of files) {
    const path = join(folder, file.path);
    await mkdir(dirname(path), { recursive: true });
    await fetchFile(`${repositories}/${source.repository}/resolve/main/${file.path}`, path, file, signal, (more) => {
      receivedBytes += more;
      onProgress(receivedBytes, bytes);
    });
    // Files that were complete from the start are checked as well, since `fetchFile` goes by size
    // alone.
    if (await isAsDescribed(folder, file, signal)) continue;
    // Without this, the next try would find a file of the right size, skip the download and fail
    // here again.
    await rm(path);
    throw new Error(`${file.path} is not the file that the repository describes. It was deleted: start the download again.`);
  }
  // What the repository says nothing of is as it came.
  writeFileList(folder, await Promise.all(files.map(async (file) => ({ ...file, sha256: file.sha256 ?? (await digestOf(join(folder, file.path), signal)) }))));
}

export async function listFiles(repositories: string, { repository, files }: ModelSource, signal: AbortSignal): Promise<ModelFile[]> {
  const address = `${repositories}/api/models/${repository}/tree/main?recursive=true`;
  const response = await fetch(address, { signal }).catch((error: unknown) => {
    // A cancelled download passes its error on unchanged, so the caller can tell it from a network
    // failure.
    if (signal.aborted) throw error;
    throw new Error(`The models' repository at ${new URL(repositories).host} can't be reached. Look whether this computer is online.`, { cause: error });
  });
  if (!response.ok) throw new Error(`The models' repository refused with status ${response.status}.`);
  const offered = fileListSchema.parse(await response.json());
  return files.map((path) => {
    const file = offered.find((candidate) => candidate.path === path);
    if (!file) throw new Error(`The models' repository no longer has ${path}.`);
    // Without an `lfs` entry the digest stays undefined; `downloadModel` works it out from the
    // file that arrived.
    return { path, size: file.size, sha256: file.lfs?.oid };
  });
}

async function fetchFile(address: string, path: string, { size }: ModelFile, signal: AbortSignal, onReceived: (bytes: number) => void): Promise<void> {
  const present = await sizeOf(path);
  if (present === size) return;
  // With 600 of 1000 bytes present it asks from byte 600 on; with 1200 it starts over at 0.
  const start = present < size ? present : 0;
  // "identity" asks for uncompressed bytes, so that offsets and counts agree with the file on
  // disk.
  const response = await fetch(address, { signal, headers: { range: `bytes=${start}-`, "accept-encoding": "identity" } }).catch((error: unknown) => {
    throw signal.aborted ? error : new Error(brokeOff, { cause: error });
  });
  if (!response.ok || !response.body) throw new Error(`The models' repository refused with status ${response.status}.`);
  // Only status 206 means that the range was honoured. Any other good answer holds the whole file,
  // so nothing present is kept.
  const kept = response.status === 206 ? start : 0;
  // Corrects the sum, which already counts what was present: if 600 bytes were there and the whole
  // file comes, this reports -600; if the range is honoured, 0.
  onReceived(kept - Math.min(present, size));
  try {
    // The pieces are counted on their way to the disk and passed on unchanged.
    await pipeline(Readable.fromWeb(response.body as ReadableStream<Uint8Array>), async function* (pieces) {
      for await (const piece of pieces as AsyncIterable<Uint8Array>) {
        onReceived(piece.length);
        yield piece;
      }
    }, createWriteStream(path, { flags: kept > 0 ? "a" : "w" }));
  } catch (error) {
    if (signal.aborted) throw error;
    // The disk can still fill up during the download, although there was room at its start.
    const isFull = (error as NodeJS.ErrnoException).code === "ENOSPC";
    throw new Error(isFull ? "There is not enough room on the disk for the model." : brokeOff, { cause: error });
  }
  // A stream can end without an error and still be short. What came stays on the disk for the next
  // try.
  if ((await sizeOf(path)) !== size) throw new Error(brokeOff);
}

/**
 * Any failure to look counts as 0 bytes, which for a missing file means a download from the
 * beginning.
 */
async function sizeOf(path: string): Promise<number> {
  return stat(path).then(({ size }) => size, () => 0);
}

/**
 * Rounds up, so the message doesn't ask for too little: 1,200,000 bytes become 2.
 */
function inMb(bytes: number): number {
  return Math.ceil(bytes / 1e6);
}
