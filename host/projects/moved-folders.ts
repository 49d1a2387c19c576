import type { Database } from "node-sqlite3-wasm";
import type { StoredProject } from "#common/operations/project-file-operations.ts";
import { noteChanges } from "#common/stored/merge-copies.ts";
import { inTransaction } from "../data/database.ts";
import { realPathOf } from "./path-in-folder.ts";
import { markOfFolder } from "./project-folder.ts";

interface MarkedProject {
  id: string;
  path: string;
  record: string;
  folder_mark: string;
}

const findProjects = "SELECT id, path, record, folder_mark FROM projects";
/** What names a project by its folder. */
const takeAlong = [
  "UPDATE ideas SET project = ? WHERE project = ?",
  "UPDATE bridge_programs SET project_path = ? WHERE project_path = ?",
  "UPDATE section_assignments SET project = ? WHERE project = ?",
  "UPDATE plans SET head = json_set(head, '$.projectPath', ?), change = change + 1 WHERE json_valid(head) AND json_extract(head, '$.projectPath') = ?",
];

/** Notes by what the projects' folders are known again, as long as they are there. */
export function markFolders(database: Database): void {
  for (const { id, path, folder_mark: known } of database.all(findProjects) as unknown as MarkedProject[]) {
    const mark = markOfFolder(path);
    if (mark && mark !== known) database.run("UPDATE projects SET folder_mark = ? WHERE id = ?", [mark, id]);
  }
}

/** The project whose folder lies here now, with all that belongs to it. */
export function followMovedFolder(database: Database, folder: string): StoredProject | undefined {
  const mark = markOfFolder(folder);
  const projects = database.all(findProjects) as unknown as MarkedProject[];
  const moved = projects.find(({ path, folder_mark: known }) => mark !== "" && known === mark && realPathOf(path) === null);
  if (!moved) return undefined;
  const before = JSON.parse(moved.record) as StoredProject;
  return replaceProject(database, before, { ...before, path: folder });
}

/** The same project, as it is from now on. What belongs to its folder goes along to the new one. */
export function replaceProject(database: Database, before: StoredProject, after: StoredProject): StoredProject {
  const updatedAt = Math.max(Date.now(), (Number(before["updatedAt"]) || 0) + 1);
  const project = noteChanges<StoredProject>(before, { ...after, updatedAt });
  inTransaction(database, () => {
    database.run("UPDATE projects SET path = ?, record = ? WHERE id = ?", [project.path, JSON.stringify(project), project.id]);
    for (const change of takeAlong) database.run(change, [project.path, before.path]);
  });
  return project;
}
