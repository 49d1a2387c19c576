import { open, stat, type FileHandle } from "node:fs/promises";
import { reasonOf } from "#common/text/reason-of.ts";

/** No header, table or module is longer. Damaged files may claim any length, and to read 2 GB at once ends the whole process. */
export const longestPart = 20_000_000;
const longestName = 256;

/** Single parts of a file: so a large program costs no more than a small one. */
export class FileParts {
  readonly size: number;
  readonly #file: FileHandle;

  private constructor(file: FileHandle, size: number) {
    this.#file = file;
    this.size = size;
  }

  /** Rejects with a reason for the owner. */
  static async read<Result>(path: string, work: (parts: FileParts) => Promise<Result>): Promise<Result> {
    const found = await stat(path).catch((error: unknown) => {
      throw new Error(explain(path, error), { cause: error });
    });
    // Reading a pipe or device could wait for ever.
    if (!found.isFile()) throw new Error(`"${path}" is ${found.isDirectory() ? "a folder" : "no file"}.`);
    const file = await open(path).catch((error: unknown) => {
      throw new Error(explain(path, error), { cause: error });
    });
    try {
      return await work(new FileParts(file, found.size));
    } finally {
      await file.close();
    }
  }

  async at(start: number, length: number): Promise<Buffer> {
    if (!(length >= 0 && length <= longestPart)) throw new RangeError("A part of the file has no possible length.");
    // Damaged headers may lead anywhere.
    if (!(start >= 0 && start + length <= this.size)) throw new Error("The file ends too early: it is damaged or not complete.");
    const { buffer } = await this.#file.read(Buffer.alloc(length), 0, length, start);
    return buffer;
  }

  /** Up to the zero byte that ends it. Of a damaged table, anything could stand there. */
  async nameAt(start: number): Promise<string> {
    const bytes = await this.at(start, Math.max(1, Math.min(longestName, this.size - start)));
    const end = bytes.indexOf(0);
    return bytes.toString("latin1", 0, end === -1 ? bytes.length : end).replace(/[^ -~]+/g, "?");
  }
}

function explain(path: string, error: unknown): string {
  const { code } = error as NodeJS.ErrnoException;
  if (code === "ENOENT" || code === "ENOTDIR") return `There is no file "${path}".`;
  return code === "EACCES" || code === "EPERM" ? `The studio may not read "${path}".` : reasonOf(error);
}
