import { readElfHeaders } from "./elf-headers.ts";
import type { FileParts } from "./file-parts.ts";
import { readPeHeaders } from "./pe-headers.ts";

export interface ProgramHeaders {
  /** "PE32+", "ELF64" and so on. */
  format: string;
  architecture: string;
  subsystem: string;
  importedLibraries: string[];
  /** It runs on .NET. */
  isManaged: boolean;
}

/** Rejects for what is no program for Windows or Linux. */
export async function readProgramHeaders(file: FileParts): Promise<ProgramHeaders> {
  const start = await file.at(0, Math.min(64, file.size));
  const read = start.toString("latin1", 0, 4) === "\x7fELF" ? readElfHeaders : start.toString("latin1", 0, 2) === "MZ" && readPeHeaders;
  if (read) {
    return read(file).catch((error: unknown) => {
      throw error instanceof RangeError ? new Error("The program's headers are damaged.", { cause: error }) : error;
    });
  }
  const [, interpreter] = /^#! ?(\S+)/.exec(start.toString("latin1")) ?? [];
  throw new Error(interpreter ? `This is a script that ${interpreter} runs, no program.` : "This is no program for Windows or Linux.");
}
