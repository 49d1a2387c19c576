import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { DevServers } from "./dev-servers.ts";
import { describeFile } from "./describe-file.ts";
import { readGitChanges } from "./git-changes.ts";
import type { ProjectPrograms } from "./project-programs.ts";
import { findFiles, hashFiles, listRepoFiles } from "./repo-files.ts";
import { ScriptRuns } from "./run-script.ts";
import { workingFolder } from "./working-folder.ts";

/** Work in the folders of the owner's projects, and in no others. */
export function coderFamily({ path, database }: Pick<DataFolder, "path" | "database">, programs: ProjectPrograms): OperationFamily {
  const registry = new ProjectRegistry(database, path);
  const servers = new DevServers(programs);

  return (window) => {
    const scripts = new ScriptRuns(programs);
    window.onClosed(() => scripts.stopAll());

    return {
      coderRunScript: async ({ cwd, ...script }) => scripts.run(script, cwd ? registry.folderWithin(cwd) : scratchFolder()),
      coderStopScript: async ({ runId }) => ({ stopped: await scripts.stop(runId) }),

      async coderAuditGitDiff({ cwd }) {
        try {
          return { ok: true, ...(await readGitChanges(registry.folderWithin(cwd))) };
        } catch (error) {
          return { ok: false, error: reasonOf(error) };
        }
      },

      async coderListRepoFiles({ cwd, query = "", limit = 200, withRootHash }) {
        try {
          const folder = workingFolder(registry, cwd);
          const files = await listRepoFiles(folder);
          const found = findFiles(files, query);
          const hash = withRootHash && (await hashFiles(folder, files));
          return { ok: true, cwd: folder, files: found.slice(0, limit), totalFiles: files.length, ...hash };
        } catch (error) {
          return { ok: false, error: reasonOf(error) };
        }
      },

      async coderQueryRepoGraph({ cwd, targetFilePath }) {
        try {
          return { ok: true, compactContextBlock: await describeFile(workingFolder(registry, cwd), targetFilePath) };
        } catch (error) {
          return { ok: false, error: reasonOf(error) };
        }
      },

      async qaManageDevServer({ cwd = "", ...request }) {
        try {
          return await servers.manage(request, registry.folderWithin(cwd));
        } catch (error) {
          return { ok: false, cwd, error: reasonOf(error) };
        }
      },
    };
  };

  /** For what belongs to no project. */
  function scratchFolder(): string {
    const folder = join(path, "scratch");
    mkdirSync(folder, { recursive: true });
    return folder;
  }
}
