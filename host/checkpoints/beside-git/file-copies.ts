import { createHmac, randomUUID } from "node:crypto";
import { constants } from "node:fs";
import { chmod, copyFile, mkdir, open, readFile, readlink, rm, symlink, utimes, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { sealBytes, unsealBytes } from "../../vault/sealed-text.ts";
import { isFolder, isLink, isUntouched, standingAt, type FilePart, type FileState } from "./file-state.ts";

/** Passwords and keys are small. What is larger, such as a film, would take its time. */
const largestSealed = 1_000_000;
/** Some disks copy a file of any size at once. On others, a command would wait for it. */
const largestCopied = 300_000_000;
const [sampleBytes, samples] = [65_536, 16];
const mostTries = 3;
const pauseMs = 20;

/** Copies of files in a folder of the studio's own. Those that may hold a secret are sealed. */
export class FileCopies {
  readonly #place: string;
  readonly #key: Buffer;

  constructor(place: string, key: Buffer) {
    this.#place = place;
    this.#key = key;
  }

  /** The file as it stands, with a copy of each part. Null where somebody writes to it all the time. */
  async keep(path: string): Promise<FileState | null> {
    for (let tries = 1; tries <= mostTries; tries += 1) {
      const standing = standingAt(path);
      if (!standing || isFolder(standing)) return null;
      const kept: FilePart[] = [];
      try {
        for (const part of standing) kept.push({ ...part, ...(await this.#copy(path + part.end, part)) });
        // A database means nothing without what was written beside it at the same time.
        if (isUntouched(standing, standingAt(path))) return kept;
      } catch (error) {
        await this.#forget(kept);
        throw error;
      }
      await this.#forget(kept);
      await pause(pauseMs * tries);
    }
    return null;
  }

  /** With what tells the content from any other. */
  async sign(path: string, state: FileState | null): Promise<FileState | null> {
    if (!state || isFolder(state)) return state;
    return Promise.all(state.map(async (part) => ({ ...part, sign: isSmall(part) ? this.#signOf(await contentOf(path + part.end, part)) : await this.#signOfSamples(path + part.end, part) })));
  }

  /** Writes a part as it stood to where nothing stands yet. */
  async bring(part: FilePart, path: string): Promise<void> {
    const copy = join(this.#place, part.copy ?? "");
    await mkdir(dirname(path), { recursive: true });
    if (isSmall(part)) {
      const content = unsealBytes(this.#key, part.copy ?? "", await readFile(copy));
      if (!content) throw new Error("The studio's copy can't be opened any more.");
      if (isLink(part)) return symlink(content.toString(), path);
      await writeFile(path, content, { mode: 0o600, flag: "wx" });
    } else {
      await copyFile(copy, path, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL);
    }
    await utimes(path, part.time / 1000, part.time / 1000);
    await chmod(path, part.mode & 0o7777);
  }

  /** Else the system writes them to the disk at some later time, and a power cut in between takes them. */
  async writeThrough(copies: readonly string[]): Promise<void> {
    for (const copy of copies) {
      const file = await open(join(this.#place, copy), "r+");
      await file.datasync().finally(() => file.close());
    }
  }

  async #copy(path: string, part: FilePart): Promise<Pick<FilePart, "copy" | "sign">> {
    const copy = randomUUID();
    const target = join(this.#place, copy);
    try {
      if (isSmall(part)) {
        const content = await contentOf(path, part);
        await writeFile(target, sealBytes(this.#key, copy, content), { mode: 0o600, flag: "wx" });
        return { copy, sign: this.#signOf(content) };
      }
      await copyFile(path, target, part.size > largestCopied ? constants.COPYFILE_FICLONE_FORCE : constants.COPYFILE_FICLONE);
      await chmod(target, 0o600);
      return { copy, sign: await this.#signOfSamples(target, part) };
    } catch (error) {
      // Half of it may stand there on a full disk.
      await rm(target, { force: true });
      throw error;
    }
  }

  async #forget(parts: readonly FilePart[]): Promise<void> {
    await Promise.all(parts.map(({ copy = "" }) => rm(join(this.#place, copy), { force: true })));
  }

  /** Made with the key: a short password could be guessed from any other sign. */
  #signOf(content: Buffer): string {
    return createHmac("sha256", this.#key).update(content).digest("base64");
  }

  /** To read all of a large file takes longer than to copy it. */
  async #signOfSamples(path: string, { size, time }: FilePart): Promise<string> {
    const file = await open(path, "r");
    try {
      const parts = await Promise.all(Array.from({ length: samples }, async (_, index) => {
        const { buffer, bytesRead } = await file.read(Buffer.alloc(sampleBytes), 0, sampleBytes, Math.floor((index * Math.max(0, size - sampleBytes)) / (samples - 1)));
        return buffer.subarray(0, bytesRead);
      }));
      return this.#signOf(Buffer.concat([Buffer.from(`${size} ${time} `), ...parts]));
    } finally {
      await file.close();
    }
  }
}

function isSmall(part: FilePart): boolean {
  return isLink(part) || part.size <= largestSealed;
}

async function contentOf(path: string, part: FilePart): Promise<Buffer> {
  return isLink(part) ? Buffer.from(await readlink(path)) : readFile(path);
}
