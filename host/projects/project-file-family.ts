/*
 * Answers the requests that create, open, list and save projects and that read or write files in
 * them. The registry holds the projects and turns a given project path into the folder to work in;
 * the file helpers then keep relative paths inside that folder. Where creating or opening gives a
 * known project another folder, the caller's callback hears the old and the new path.
 */
import type { ProjectFileOperations } from "#common/operations/project-file-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { typedPath } from "../programs/typed-path.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { beginRepository, makeProject } from "./new-project.ts";
import { realNameIn } from "./path-in-folder.ts";
import { folderToChoose } from "./project-folder.ts";
import { planFilesIn, readOrNull, readProjectFile, readTime, writeProjectFile } from "./project-files.ts";
import { ProjectRegistry } from "./project-registry.ts";

/** `onMoved` hears where a project's folder lies now that its owner has moved. `findSecrets` finds those that are known from elsewhere. */
export function projectFileFamily(
  { path, database }: Pick<DataFolder, "path" | "database">, onMoved: (from: string, to: string) => void = () => {},
  findSecrets: (text: string) => Promise<string[]> = async () => [],
): () => ProjectFileOperations {
  const registry = new ProjectRegistry(database, path);

  const operations: ProjectFileOperations = {
    projectsGetHub: async () => registry.hub(),
    async projectsCreate(input) {
      try {
        const lost = input.insteadOf ? registry.findLost(input.insteadOf) : undefined;
        // The lost project's own path must not count as another project's, since the new folder is
        // to take its place.
        const knownPaths = registry.folders().filter((known) => known !== lost?.path);
        // The folder and its plan files are made first, and only a project that has them enters
        // the registry.
        const made = makeProject(path, input, knownPaths);
        const project = lost ? registry.beginAnew(lost, made) : made;
        if (!lost) registry.add(project);
        else if (lost.path !== project.path) onMoved(lost.path, project.path);
        // Without git on this computer, checkpoints say so themselves.
        await beginRepository(project.path).catch(() => {});
        return { ok: true, hub: registry.hub(), project };
      } catch (error) {
        return { ok: false, error: `The project could not be created: ${reasonOf(error)}` };
      }
    },
    projectsListFolders: ({ path: folder }) => outcomeOf(async () => folderToChoose(typedPath(folder), path)),
    projectsOpenFolder: ({ path: folder }) =>
      outcomeOf(async () => {
        // Must be read before the folder is opened, because opening may give a known project its
        // new path. The same id with a different path afterwards is what shows the move.
        const before = registry.hub().projects;
        const project = registry.openFolder(folder);
        const known = before.find(({ id }) => id === project.id);
        if (known && known.path !== project.path) onMoved(known.path, project.path);
        return { hub: registry.hub(), project };
      }),
    async projectsSaveHub(hub) {
      try {
        return { ok: true, paths: registry.save(hub) };
      } catch (error) {
        return { ok: false, error: `The projects could not be saved: ${reasonOf(error)}` };
      }
    },
    async projectReadFile(projectPath, relativePath) {
      // An empty file still answers "", as only null brings the message.
      return readProjectFile(registry.folderOf(projectPath), relativePath) ?? `File not found: ${relativePath}`;
    },
    async projectReadFiles(projectPath, relativePaths) {
      const folder = registry.folderOf(projectPath);
      // Answers stand in the order of the paths asked for. A file that is missing, too large or
      // outside the folder gives null in its place and doesn't spoil the others.
      return relativePaths.map((path) => readOrNull(folder, path));
    },
    async projectReadTimes(projectPath, relativePaths) {
      const folder = registry.folderOf(projectPath);
      return relativePaths.map((path) => readTime(folder, path));
    },
    // Throws for a path that leads out of the folder, unlike the reads above that answer null.
    projectRealFileName: async (projectPath, relativePath) => realNameIn(registry.folderOf(projectPath), relativePath),
    // A file that can't be read is searched as empty text.
    projectKnownSecrets: (projectPath, relativePath) => findSecrets(readOrNull(registry.folderOf(projectPath), relativePath) ?? ""),
    projectsWriteFile: ({ projectPath, relativePath, content }) =>
      outcomeOf(async () => {
        const folder = registry.folderOf(projectPath);
        // The list of plan files is taken after the write, so a plan that has just been made is
        // already in it.
        writeProjectFile(folder, relativePath, content);
        return { files: planFilesIn(folder) };
      }),
  };
  // Every call hands out the same operations, and with them the same registry.
  return () => operations;
}
