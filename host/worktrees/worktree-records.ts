import type { Database } from "node-sqlite3-wasm";
import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { readJsonRecord } from "../data/read-json-record.ts";

/** With what the host alone needs. */
export interface WorktreeRecord extends SectionWorktree {
  sectionTitle: string;
  /** The real path of its project's folder. */
  project: string;
  /** The top of the working tree; `path` is where the project's folder is in it. */
  root: string;
  /** The commit that it began with. */
  startedFrom: string;
}

export class WorktreeRecords {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  /** The newest first. */
  ofProject(project: string): WorktreeRecord[] {
    return this.#read("SELECT record FROM section_worktrees WHERE project = ? ORDER BY created_at DESC", [project]);
  }

  all(): WorktreeRecord[] {
    return this.#read("SELECT record FROM section_worktrees", []);
  }

  find(project: string, id: string): WorktreeRecord {
    const found = this.ofProject(project).find((worktree) => worktree.id === id);
    if (!found) throw new Error("The project has no such worktree any more.");
    return found;
  }

  save(worktree: WorktreeRecord): void {
    const { id, project, path, createdAt } = worktree;
    this.#database.run(
      "INSERT OR REPLACE INTO section_worktrees (id, project, path, record, created_at) VALUES (?, ?, ?, ?, ?)",
      [id, project, path, JSON.stringify(worktree), createdAt],
    );
  }

  remove(id: string): void {
    this.#database.run("DELETE FROM section_worktrees WHERE id = ?", [id]);
  }

  #read(query: string, values: string[]): WorktreeRecord[] {
    return this.#database.all(query, values).flatMap(({ record }) => readWorktree(record));
  }
}

/** One that damage has left without its folders takes no other along, nor the studio's start. */
function readWorktree(text: unknown): WorktreeRecord[] {
  const record = readJsonRecord(text) as WorktreeRecord | null;
  return record && [record.project, record.root, record.path].every((folder) => typeof folder === "string") ? [record] : [];
}

export function toldWorktree({ id, botId, botName, sectionId, sectionRoute, branchName, path, status, createdAt }: WorktreeRecord): SectionWorktree {
  return { id, botId, botName, sectionId, sectionRoute, branchName, path, status, createdAt };
}
