import { statSync } from "node:fs";
import { sep } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import type { SavedProjectHub, StoredProject, StoredProjectHub } from "#common/operations/project-file-operations.ts";
import { mergeCopies } from "#common/stored/merge-copies.ts";
import { inTransaction } from "../data/database.ts";
import { typedPath } from "../programs/typed-path.ts";
import { followMovedFolder, markFolders, replaceProject } from "./moved-folders.ts";
import { projectInFolder } from "./new-project.ts";
import { withOwnCompany } from "./own-company.ts";
import { realPathOf } from "./path-in-folder.ts";
import { isMadeByStudio, makeNewFolder, openableFolder } from "./project-folder.ts";

/** The projects this host knows: only their folders are read and written. */
export class ProjectRegistry {
  readonly #database: Database;
  readonly #dataFolder: string;

  constructor(database: Database, dataFolder: string) {
    this.#database = database;
    this.#dataFolder = dataFolder;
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
    markFolders(this.#database);
  }

  /** Gives back the folder of each project by its id. */
  save({ projects, activeProjectId }: SavedProjectHub): Record<string, string> {
    const paths: Record<string, string> = {};
    const knownFolders = new Set(this.folders());
    inTransaction(this.#database, () => {
      // The newest stands first in the list and has the highest number.
      for (const project of projects.toReversed()) paths[project.id] = this.#saveProject(project);
      if (activeProjectId) this.#database.run("UPDATE projects SET is_active = (id = ?)", [activeProjectId]);
    });
    if (Object.values(paths).some((path) => !knownFolders.has(path))) markFolders(this.#database);
    return paths;
  }

  /** Another window or browser may have changed the same project: only what is newer here takes the place of what is known. */
  #saveProject(given: SavedProjectHub["projects"][number]): string {
    const row = this.#database.get("SELECT record FROM projects WHERE id = ?", [given.id]) as { record: string } | null;
    const known = row && (JSON.parse(row.record) as StoredProject);
    const project = known ? mergeCopies<StoredProject>(known, given) : given;
    if (known && project === known) return known.path;
    const path = project.path === known?.path ? known.path : this.#folderFor(project, known?.path);
    const record = JSON.stringify({ ...project, path });
    if (known) this.#database.run("UPDATE projects SET path = ?, record = ? WHERE id = ?", [path, record, project.id]);
    else this.#database.run("INSERT INTO projects (id, path, record, is_active) VALUES (?, ?, ?, 0)", [project.id, path, record]);
    return path;
  }

  #folderFor({ path, name }: StoredProject, knownPath: string | undefined): string {
    const takenPaths = this.folders();
    try {
      const folder = openableFolder(typedPath(path), this.#dataFolder);
      if (!takenPaths.includes(folder)) return folder;
    } catch {
      // A project may come from another computer.
    }
    return knownPath ?? makeNewFolder(this.#dataFolder, name, takenPaths);
  }

  /** Throws, with a reason for the owner, for a folder that can't become a project. */
  openFolder(path: string): StoredProject {
    const folder = openableFolder(typedPath(path), this.#dataFolder);
    const { projects } = this.hub();
    const known = projects.find((project) => realPathOf(project.path) === folder) ?? followMovedFolder(this.#database, folder);
    if (known) {
      this.#database.run("UPDATE projects SET is_active = (id = ?)", [known.id]);
      return known;
    }
    // What the studio has made for a company may well have its code here.
    const isOwners = (place: string) => realPathOf(place) !== null && !isMadeByStudio(place, this.#dataFolder);
    const others = isOwners(folder) ? projects.filter((project) => isOwners(project.path)) : [];
    const project = withOwnCompany(projectInFolder(folder), others);
    this.add(project);
    return project;
  }

  /** Throws for a project whose folder is there. */
  findLost(id: string): StoredProject {
    const lost = this.hub().projects.find((project) => project.id === id && realPathOf(project.path) === null);
    if (!lost) throw new Error("That project has its folder still.");
    return lost;
  }

  /** Its owner has deleted its folder. Its chats stay with it, and the accounts of its company. */
  beginAnew(lost: StoredProject, made: StoredProject): StoredProject {
    const kept = ["id", "companyName", "companyStack", "worksFor", "primaryAccountEmail", "expectedAccountNames", "sessionIds"];
    const project = replaceProject(this.#database, lost, { ...made, ...Object.fromEntries(kept.map((field) => [field, lost[field]])) });
    this.#database.run("UPDATE projects SET is_active = (id = ?)", [project.id]);
    markFolders(this.#database);
    return project;
  }

  /** As they were registered: one may have been moved since. */
  folders(): string[] {
    return (this.#database.all("SELECT path FROM projects") as { path: string }[]).map(({ path }) => path);
  }

  /** How the studio's pages name the project in a folder, which is given by its real path. */
  writtenFolder(folder: string): string {
    return this.folders().find((path) => realPathOf(path) === folder) ?? folder;
  }

  /** Also those in which one place of a project is worked on by itself. */
  workFolders(): string[] {
    const worktrees = this.#database.all("SELECT path FROM section_worktrees") as { path: string }[];
    return [...this.folders(), ...worktrees.map(({ path }) => path)];
  }

  /** The real path of a registered project's folder, however the caller writes it. Throws for any other folder. */
  folderOf(projectPath: string): string {
    const folder = realPathOf(projectPath);
    if (folder && this.workFolders().some((path) => realPathOf(path) === folder)) return folder;
    throw this.#refusal(projectPath, `${projectPath} is not the folder of a project in this studio.`);
  }

  /** The real path of a folder in a registered project, however deep. Throws for any other. */
  folderWithin(path: string): string {
    const folder = realPathOf(path);
    if (folder && this.projectAround(folder) && statSync(folder).isDirectory()) return folder;
    throw this.#refusal(path, `"${path}" is no folder in a project of this studio. Open or create the project first.`);
  }

  /** The owner may have moved the project, or removed it. */
  #refusal(path: string, usual: string): Error {
    const lost = this.folders().find((folder) => `${path}${sep}`.startsWith(`${folder}${sep}`) && realPathOf(folder) === null);
    if (!lost) return new Error(usual);
    return new Error(`The project's folder ${lost} isn't there any more. If it was moved, open it where it is now: “All projects…”, “New project”, “A folder I have”. If it was deleted, a new project of the same name begins it anew.`);
  }

  /** Whether work on a project may go on in a folder, which is given by its real path: in the project's own, or in one apart from all of them. */
  mayConcern(projectPath: string, folder: string): boolean {
    const around = this.folders().map(realPathOf).filter((project) => project !== null && `${folder}${sep}`.startsWith(`${project}${sep}`));
    return around.length === 0 || around.includes(realPathOf(projectPath));
  }

  /** Of a real path, the innermost project that it lies in. */
  projectAround(folder: string): string | undefined {
    const around = this.workFolders().map(realPathOf).filter((project) => project !== null && `${folder}${sep}`.startsWith(`${project}${sep}`));
    return around.toSorted((one, other) => Number(other?.length) - Number(one?.length))[0] ?? undefined;
  }
}
