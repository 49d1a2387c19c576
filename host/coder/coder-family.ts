import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { readHostsCommands } from "#common/guards/programs/free-commands.ts";
import type { ScriptRun } from "#common/operations/coder-operations.ts";
import { withoutKeys } from "#common/projects/secrets/secrets-by-looks.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { describeFile } from "./describe-file.ts";
import { auditGitChanges } from "./git-changes.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { rehearse } from "./rehearsal/rehearse.ts";
import { findFiles, hashFiles, listRepoFiles, listWithKept } from "./repo-files.ts";
import { ScriptRuns } from "./run-script.ts";
import { DevServers, type FoundServer } from "./servers/dev-servers.ts";
import { listServedFiles } from "./servers/plain-pages.ts";
import { NothingToServe } from "./servers/server-script.ts";
import { hidePrinted } from "./secrets-printed.ts";
import { withoutSecretsRead } from "./secrets-read.ts";
import { workingFolder } from "./working-folder.ts";

/** Work in the folders of the owner's projects, and in no others. */
export function coderFamily(
  { path, database }: Pick<DataFolder, "path" | "database">, programs: RunningPrograms, servers = new DevServers(programs),
): OperationFamily {
  const registry = new ProjectRegistry(database, path);

  return (window) => {
    const scripts = new ScriptRuns(programs);
    window.onClosed(() => scripts.stopAll());

    return {
      coderRunScript: async ({ cwd, ...script }) => {
        const folder = cwd ? registry.folderWithin(cwd) : scratchFolder();
        const { serverScript, found, ...printed } = await scripts.run(script, folder, registry.projectAround(folder));
        const hide = readHostsCommands(script.command ?? "") ? (text: string) => text : hidePrinted(`${script.command ?? ""} ${script.filePath ?? ""}`, folder);
        const run = { ...printed, stdout: withoutKeys(hide(await withoutSecretsRead(printed.stdout, script.command, folder))), stderr: withoutKeys(hide(printed.stderr)) };
        if (found) return { ...run, ...(await keepServer(found, registry.folderWithin(join(folder, found.folder)))) };
        if (!serverScript) return run;
        // Among the servers, it goes on, and shows what changes.
        const { ok, url, cwd: place, error = "" } = await servers.manage({ action: "start", scriptName: serverScript.script }, registry.folderWithin(join(folder, serverScript.folder)));
        return { ...run, ok, exitCode: ok ? 0 : -1, stderr: error, ...(url && { server: { url, cwd: place } }) };
      },
      coderRehearse: async ({ cwd, command }) => {
        const folder = registry.folderWithin(cwd);
        return rehearse(command, folder, registry.projectAround(folder) ?? folder, programs).catch(() => null);
      },
      coderStopScript: async ({ runId }) => ({ stopped: await scripts.stop(runId) }),

      coderAuditGitDiff: ({ cwd, sinceTag }) => outcomeOf(async () => auditGitChanges(registry.folderWithin(cwd), sinceTag)),

      coderListRepoFiles: ({ cwd, query = "", limit = 200, withRootHash, withKept }) => outcomeOf(async () => {
        const folder = workingFolder(registry, cwd);
        const { files, links } = withKept ? await listWithKept(folder) : { files: await listRepoFiles(folder) };
        const hash = withRootHash && (await hashFiles(folder, files));
        return { cwd: folder, files: findFiles(files, query, folder).slice(0, limit), totalFiles: files.length, ...hash, ...(links && { links }) };
      }),

      coderListServedFiles: ({ url }) => outcomeOf(async () => {
        const folder = (await servers.folderServedAt(Number(new URL(url).port || 80))) ?? "";
        return { folder, files: folder ? await listServedFiles(folder) : [] };
      }),

      coderQueryRepoGraph: ({ cwd, targetFilePath }) => outcomeOf(async () => {
        return { compactContextBlock: await describeFile(workingFolder(registry, cwd), targetFilePath) };
      }),

      async qaManageDevServer({ cwd = "", ...request }) {
        try {
          return await servers.manage(request, registry.folderWithin(cwd));
        } catch (error) {
          return { ok: false, cwd, error: reasonOf(error), ...(error instanceof NothingToServe && { hasNothingToServe: true }) };
        }
      },
    };
  };

  async function keepServer(found: FoundServer, place: string): Promise<Partial<ScriptRun>> {
    if (servers.adopt(found, place)) return { server: { url: found.address, cwd: place } };
    await found.runner.end();
    return { ok: false, exitCode: -1, stderr: `It is a server, and answered at ${found.address}. Another server of this folder runs already, so this one was ended: stop the other one first.` };
  }

  /** For what belongs to no project. */
  function scratchFolder(): string {
    const folder = join(path, "scratch");
    mkdirSync(folder, { recursive: true });
    return folder;
  }
}
