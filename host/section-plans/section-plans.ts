import { existsSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { projectSlug } from "#common/projects/new-project-record.ts";
import type { SectionPlanVersion } from "#common/operations/section-operations.ts";
import { counted } from "#common/text/counted.ts";
import { hashEach } from "../coder/repo-files.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { pathInFolder } from "../projects/path-in-folder.ts";

const readOnly = 0o444;

/** Stands beside each plan. */
const notesSchema = z.object({
  title: z.string(),
  route: z.string(),
  summary: z.string(),
  savedAt: z.number(),
  /** What the section's files held then, by a hash of each; "" for one that didn't exist yet. */
  files: z.record(z.string(), z.string()),
});
type PlanNotes = z.infer<typeof notesSchema>;

export interface NewSectionPlan extends Pick<PlanNotes, "title" | "route" | "summary"> {
  markdown: string;
  files: readonly string[];
}

interface Drift {
  drifted: boolean;
  latestVersion: number;
  badgeText: string;
  changedFiles: string[];
  durationMs: number;
}

/** The plans of one section as they were kept, which never change. They lie in the project's own folder. */
export class SectionPlans {
  readonly #folder: string;
  readonly #place: string;

  constructor(folder: string, slug: string) {
    this.#folder = folder;
    const plain = /^[\w-]{1,80}$/.test(slug) ? slug : projectSlug(slug).slice(0, 80);
    // Of an address in another script nothing else would be left.
    const name = /[a-z\d]/i.test(plain) ? plain : slug.replace(/[^\p{L}\p{N}]+/gu, "-").slice(0, 60);
    this.#place = `.daravor/section-plans/${name || "workspace"}`;
  }

  /** The newest first. */
  list(): SectionPlanVersion[] {
    return this.#numbers().flatMap((version) => {
      const notes = this.#notesOf(version);
      return notes ? [{ version, title: notes.title, relPath: this.#pathOf(version), savedAt: notes.savedAt }] : [];
    });
  }

  /** The plan has lost its secrets before: coding programs read along there. */
  async save({ markdown, files, ...about }: NewSectionPlan): Promise<SectionPlanVersion> {
    const notes: PlanNotes = { ...about, savedAt: Date.now(), files: Object.fromEntries(await this.#hash(files)) };
    const place = pathInFolder(this.#folder, this.#place);
    // A project can come with links that lead to other files of its owner.
    if (place !== join(this.#folder, this.#place)) throw new Error(`A link stands in the place of ${this.#place}.`);
    mkdirSync(place, { recursive: true });
    const version = (this.#numbers()[0] ?? 0) + 1;
    writeFileAtomically(join(place, `v${version}.json`), JSON.stringify(notes, null, 2), readOnly);
    writeFileAtomically(join(place, `v${version}.md`), markdown, readOnly);
    return { version, title: notes.title, relPath: this.#pathOf(version), savedAt: notes.savedAt };
  }

  /** Whether the section's files still are as they were when its last plan was kept. */
  async findDrift(scopedFiles: readonly string[]): Promise<Drift> {
    const startedAt = performance.now();
    const latestVersion = this.list()[0]?.version ?? 0;
    const before = this.#notesOf(latestVersion)?.files ?? {};
    const now = latestVersion > 0 ? await this.#hash([...Object.keys(before), ...scopedFiles]) : new Map<string, string>();
    const changedFiles = [...now].filter(([file, hash]) => hash !== (before[file] ?? "")).map(([file]) => file);
    const durationMs = Math.round((performance.now() - startedAt) * 10) / 10;
    return { drifted: changedFiles.length > 0, latestVersion, badgeText: badgeFor(latestVersion, changedFiles.length), changedFiles, durationMs };
  }

  #hash(files: readonly string[]): Promise<Map<string, string>> {
    const isInside = (file: string) => {
      try {
        return Boolean(pathInFolder(this.#folder, file));
      } catch {
        return false;
      }
    };
    return hashEach(this.#folder, [...new Set(files)].filter(isInside));
  }

  #numbers(): number[] {
    const place = join(this.#folder, this.#place);
    const names = existsSync(place) ? readdirSync(place) : [];
    return names.flatMap((name) => /^v([1-9]\d*)\.md$/.exec(name)?.[1] ?? []).map(Number).toSorted((one, other) => other - one);
  }

  #notesOf(version: number): PlanNotes | null {
    try {
      return notesSchema.parse(JSON.parse(readFileSync(join(this.#folder, this.#place, `v${version}.json`), "utf8")));
    } catch {
      return null;
    }
  }

  #pathOf(version: number): string {
    return `${this.#place}/v${version}.md`;
  }
}

function badgeFor(version: number, changed: number): string {
  if (version === 0) return "No plan saved yet";
  return changed === 0 ? `As in plan v${version}` : `${counted(changed, "file")} changed since plan v${version}`;
}
