/*
 * Keeps a list of a model's files in the model's folder and compares the files with it, quickly by
 * size or thoroughly by SHA-256.
 */
import { createHash } from "node:crypto";
import { createReadStream, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { z } from "zod";

const listSchema = z.array(z.object({ path: z.string(), size: z.number(), sha256: z.string().optional() }));
/** A file of a model, as its repository describes it. */
export type ModelFile = z.infer<typeof listSchema>[number];

const listName = "files.json";

export function writeFileList(folder: string, files: readonly ModelFile[]): void {
  writeFileSync(join(folder, listName), JSON.stringify(files));
}

/** Null for a model from before there were lists. */
export function readFileList(folder: string): ModelFile[] | null {
  // A missing list, broken JSON and a wrong shape all count as no list.
  try {
    return listSchema.parse(JSON.parse(readFileSync(join(folder, listName), "utf8")));
  } catch {
    return null;
  }
}

export function hasSize(folder: string, { path, size }: ModelFile): boolean {
  // A missing file gives undefined, which equals no size.
  return statSync(join(folder, path), { throwIfNoEntry: false })?.size === size;
}

/** Reads all of it. */
export async function isAsDescribed(folder: string, file: ModelFile, signal?: AbortSignal): Promise<boolean> {
  // The size goes first, as it spares the hashing of a file that was cut off. Without a digest in
  // the list, the size alone decides.
  return hasSize(folder, file) && (file.sha256 === undefined || (await digestOf(join(folder, file.path), signal)) === file.sha256);
}

export async function digestOf(path: string, signal?: AbortSignal): Promise<string> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash, { signal });
  return hash.digest("hex");
}
