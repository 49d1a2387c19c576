import type { Database } from "node-sqlite3-wasm";
import type { StoredProject, StoredProjectHub } from "#common/operations/project-file-operations.ts";
import { inTransaction } from "../data/database.ts";
import { realPathOf } from "./path-in-folder.ts";

/** The projects this host knows: only their folders are read and written. */
export class ProjectRegistry {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  hub(): StoredProjectHub {
    const rows = this.#database.all("SELECT id, record, is_active FROM projects ORDER BY number DESC") as
      { id: string; record: string; is_active: number }[];
    return {
      projects: rows.map(({ record }) => JSON.parse(record) as StoredProject),
      activeProjectId: rows.find((row) => row.is_active)?.id ?? null,
    };
  }

  add(project: StoredProject): void {
    const isActive = project["status"] !== "draft" || this.hub().activeProjectId === null;
    inTransaction(this.#database, () => {
      if (isActive) this.#database.run("UPDATE projects SET is_active = 0");
      this.#database.run(
        "INSERT INTO projects (id, path, record, is_active) VALUES (?, ?, ?, ?)",
        [project.id, project.path, JSON.stringify(project), isActive],
      );
    });
  }

  /** The real path of a registered project's folder, however the caller writes it. Throws for any other folder. */
  folderOf(projectPath: string): string {
    const folder = realPathOf(projectPath);
    const rows = this.#database.all("SELECT path FROM projects") as { path: string }[];
    if (folder && rows.some(({ path }) => realPathOf(path) === folder)) return folder;
    throw new Error(`${projectPath} is not the folder of a project in this studio.`);
  }
}
