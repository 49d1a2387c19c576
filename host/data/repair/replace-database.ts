import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { z } from "zod";
import { writeFileAtomically } from "../atomic-file.ts";
import { keepNotice } from "../data-notice.ts";
import { lastGoodCopyOf } from "./earlier-copies.ts";
import { sealsOf } from "./file-seal.ts";

const outcomeSchema = z.object({ notice: z.string(), setAside: z.string() });
const outcomeFile = "outcome.json";
type Outcome = z.infer<typeof outcomeSchema>;

/**
 * Puts another database in the place of a damaged one, and keeps that. The owner hears of it. What a kill breaks off
 * begins anew at the next start, or is finished there.
 */
export function replaceDatabase(path: string, build: (target: string) => string): string {
  const unfinished = `${path}.repairing`;
  rmSync(unfinished, { recursive: true, force: true });
  mkdirSync(unfinished);
  const told = build(join(unfinished, basename(path)));
  const setAside = newNameBeside(path);
  const isKept = (statSync(path, { throwIfNoEntry: false })?.size ?? 0) > 0;
  const notice = isKept ? `${told} The damaged file is kept as ${setAside}.` : told;
  writeFileAtomically(join(unfinished, outcomeFile), JSON.stringify({ notice, setAside } satisfies Outcome));
  renameSync(unfinished, finishedOf(path));
  return finishReplacement(path) ?? notice;
}

/** Gives back what the owner should know, null where nothing was left to do. */
export function finishReplacement(path: string): string | null {
  const finished = finishedOf(path);
  const database = join(finished, basename(path));
  let notice: string | null = null;
  if (existsSync(database)) {
    const outcome = readOutcome(finished) ?? { notice: "The studio's database was damaged and has been repaired.", setAside: newNameBeside(path) };
    notice = outcome.notice;
    keepNotice(dirname(path), notice);
    // They belong to the damaged file, and would spoil the new one.
    for (const file of [...sealsOf(path), `${lastGoodCopyOf(path)}-wal`]) rmSync(file, { force: true });
    for (const part of ["-wal", "-journal", ""]) if (existsSync(path + part)) renameSync(path + part, outcome.setAside + part);
    renameSync(database, path);
  }
  rmSync(finished, { recursive: true, force: true });
  return notice;
}

function readOutcome(folder: string): Outcome | null {
  try {
    return outcomeSchema.parse(JSON.parse(readFileSync(join(folder, outcomeFile), "utf8")));
  } catch {
    return null;
  }
}

function newNameBeside(path: string): string {
  return `${path}.damaged-${new Date().toISOString().replace(/[:.]/g, "-")}`;
}

function finishedOf(path: string): string {
  return `${path}.repaired`;
}
