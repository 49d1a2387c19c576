/*
 * Keeps proposed texts in a staging folder inside the project, with an index and a content folder
 * for each plan, and moves them into the project on acceptance. Staging records the hash of the
 * file that a text was made from, and accepting compares it with the disk before writing. A
 * journal written ahead of the first change lets finishAccepting complete the work after a kill.
 * The lists live on disk and are read anew by each call, so separate instances for one folder see
 * the same stage.
 */
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { z } from "zod";
import type { StagedAcceptResult, StagedEditEntry } from "#common/operations/studio-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { readOrSetAside } from "../data/kept-record.ts";
import { pathInFolder } from "../projects/path-in-folder.ts";
import { readProjectFile, writeProjectFile } from "../projects/project-files.ts";

const journalSchema = z.object({
  planId: z.string(),
  files: z.array(z.object({ relPath: z.string(), baseDiskSha256: z.string().nullable(), content: z.string() })),
});
/**
 * looseObject lets fields it doesn't name through, such as the hashes; a plain object schema would
 * strip them on reading.
 */
const entriesSchema = z.array(z.looseObject({ planId: z.string(), relPath: z.string(), stagedAt: z.number() }));

/** Texts that wait beside the files of a project until the owner takes them over, by plan. */
export class StagedFiles {
  readonly #folder: string;
  readonly #dataFolder: string;
  readonly #place: string;
  readonly #journal: string;

  constructor(folder: string, dataFolder: string) {
    this.#folder = folder;
    this.#dataFolder = dataFolder;
    this.#place = join(folder, ".daravor", "staging");
    this.#journal = join(this.#place, "accepting.json");
  }

  list(planId: string): StagedEditEntry[] {
    return this.#readIndex(this.#indexOf(planId));
  }

  /** Those of every plan, the newest first. */
  listAll(): StagedEditEntry[] {
    // The pattern passes over accepting.json, which lies in the same folder but is no index.
    const indexes = existsSync(this.#place) ? readdirSync(this.#place).filter((name) => /^plan-.*\.json$/.test(name)) : [];
    return indexes.flatMap((name) => this.#readIndex(join(this.#place, name))).toSorted((one, other) => other.stagedAt - one.stagedAt);
  }

  contentOf(planId: string, relPath: string): string {
    return readFileSync(this.#contentPath(planId, relPath), "utf8");
  }

  /** `base`: the hash of the file that it was made from, where that isn't the one of now. Newer work there is not in it. */
  stage(entry: Omit<StagedEditEntry, "baseDiskSha256" | "stagedSha256">, content: string, base?: string | null): StagedEditEntry {
    this.#makePlace();
    const { planId, relPath } = entry;
    // null is a base of its own, meaning that no file was there, so only undefined may fall back
    // to the hash of now.
    const staged = { ...entry, baseDiskSha256: base === undefined ? this.#hashOnDisk(relPath) : base, stagedSha256: hashOf(content) };
    const path = this.#contentPath(planId, relPath);
    mkdirSync(dirname(path), { recursive: true });
    // The text goes down before the index names it: a kill in between leaves an unlisted text, not
    // a new entry without one.
    writeFileAtomically(path, content);
    this.#saveIndex(planId, [staged, ...this.list(planId).filter((other) => other.relPath !== relPath)]);
    return staged;
  }

  /** What is gone from the stage. */
  remove(planId: string, relPaths?: readonly string[]): string[] {
    // Without relPaths the whole plan is meant; an empty list means nothing.
    const isMeant = ({ relPath }: StagedEditEntry) => relPaths?.includes(relPath) ?? true;
    const entries = this.list(planId);
    const removed = entries.filter(isMeant).map(({ relPath }) => relPath);
    this.#saveIndex(planId, entries.filter((entry) => !isMeant(entry)));
    for (const relPath of removed) rmSync(this.#contentPath(planId, relPath), { force: true });
    return removed;
  }

  /** Puts them in the place of the project's files: all or none, also after a kill, and none over newer work. */
  accept(planId: string, entries: readonly StagedEditEntry[]): StagedAcceptResult {
    // For a new file both sides are null. If somebody has created it meanwhile, the hash is no
    // longer null and the file counts as overtaken.
    const overtaken = entries.filter(({ relPath, baseDiskSha256 }) => this.#hashOnDisk(relPath) !== baseDiskSha256).map(({ relPath }) => relPath);
    if (overtaken.length > 0) {
      return { ok: false, appliedFiles: [], error: `Nothing was written: ${overtaken.join(", ")} changed on disk since then. Drop the proposal, and have it made anew from the file as it is now.` };
    }
    // Every staged text is read before the journal exists, so a missing one throws while the
    // project is still untouched.
    const files = entries.map(({ relPath, baseDiskSha256 }) => ({ relPath, baseDiskSha256, content: this.contentOf(planId, relPath) }));
    const before = files.map(({ relPath }) => readProjectFile(this.#folder, relPath));
    // Has to be on disk before the first project file changes. From here on a kill leads forward:
    // finishAccepting writes the rest.
    writeFileAtomically(this.#journal, JSON.stringify({ planId, files } satisfies z.infer<typeof journalSchema>));
    let written = 0;
    try {
      for (const { relPath, content } of files) {
        writeProjectFile(this.#folder, relPath, content);
        written += 1;
      }
    } catch (error) {
      // The slice starts at 0, so its index also fits `before`. A null there means the file was
      // new, and #putBack deletes it.
      files.slice(0, written).forEach(({ relPath }, index) => this.#putBack(relPath, before[index] ?? null));
      rmSync(this.#journal, { force: true });
      return { ok: false, appliedFiles: [], error: `Nothing was written: ${reasonOf(error)}` };
    }
    const appliedFiles = files.map(({ relPath }) => relPath);
    this.remove(planId, appliedFiles);
    // Goes last: a kill before this line leaves the journal, and the next start clears the stage
    // again without harm to the files.
    rmSync(this.#journal, { force: true });
    return { ok: true, appliedFiles };
  }

  /** What a kill has interrupted in the middle. Files that somebody has changed since then stay as they are. */
  finishAccepting(): void {
    const told = { nameForOwner: `What was being written into ${this.#folder} when the studio ended`, dataFolder: this.#dataFolder };
    const journal = readOrSetAside(this.#journal, (text) => journalSchema.parse(JSON.parse(text)), told);
    if (!journal) return;
    for (const { relPath, baseDiskSha256, content } of journal.files) {
      // Files written before the kill no longer have the base hash, so they are skipped just like
      // those with newer work. With a.md done and b.md not, b.md alone is written.
      if (this.#hashOnDisk(relPath) === baseDiskSha256) writeProjectFile(this.#folder, relPath, content);
    }
    // Skipped files leave the stage too, along with their waiting texts.
    this.remove(journal.planId, journal.files.map(({ relPath }) => relPath));
    rmSync(this.#journal, { force: true });
  }

  #putBack(relPath: string, text: string | null): void {
    if (text === null) rmSync(pathInFolder(this.#folder, relPath), { force: true });
    else writeProjectFile(this.#folder, relPath, text);
  }

  #hashOnDisk(relPath: string): string | null {
    const text = readProjectFile(this.#folder, relPath);
    return text === null ? null : hashOf(text);
  }

  /** Neither lists nor commits show what lies there. */
  #makePlace(): void {
    mkdirSync(this.#place, { recursive: true });
    const ignored = join(this.#folder, ".daravor", ".gitignore");
    // The pattern covers this .gitignore itself, so nothing in the folder shows up in git.
    if (!existsSync(ignored)) writeFileSync(ignored, "*\n");
  }

  #readIndex(path: string): StagedEditEntry[] {
    const told = { nameForOwner: `The list of changes that wait for you in ${this.#folder}`, dataFolder: this.#dataFolder };
    return readOrSetAside(path, (text) => entriesSchema.parse(JSON.parse(text)) as unknown as StagedEditEntry[], told) ?? [];
  }

  #saveIndex(planId: string, entries: readonly StagedEditEntry[]): void {
    // Without a staging folder there is nothing to save, and rejecting in such a project leaves no
    // folder behind.
    if (existsSync(this.#place)) writeFileAtomically(this.#indexOf(planId), JSON.stringify(entries, null, 2));
  }

  #indexOf(planId: string): string {
    return join(this.#place, `${folderNameOf(planId)}.json`);
  }

  #contentPath(planId: string, relPath: string): string {
    return pathInFolder(this.#folder, join(".daravor", "staging", folderNameOf(planId), relPath));
  }
}

function folderNameOf(planId: string): string {
  // Other ids are hashed so that they can't act as paths: "default_plan" gives plan-default_plan,
  // while "a/b" gives plan- and 16 hex digits. listAll relies on the prefix.
  return /^[\w-]{1,80}$/.test(planId) ? `plan-${planId}` : `plan-${hashOf(planId).slice(0, 16)}`;
}

function hashOf(text: string): string {
  return createHash("sha256").update(text).digest("hex");
}
