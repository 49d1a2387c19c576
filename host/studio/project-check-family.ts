import { join } from "node:path";
import type { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { buildCopy } from "../tester/tester-family.ts";
import { checkBeforeDeploy } from "./launchpad.ts";
import { findLookAlikePackages } from "./look-alike-packages.ts";
import { formatFile } from "./project-tools.ts";
import { readFilesState, scanFolderForSecrets } from "./scan-secrets.ts";

interface CheckTools {
  programs: RunningPrograms;
  checks: CompilerChecks;
}

/** What a project's own programs say of it, and whether it may go live. */
export function projectCheckFamily({ path, database }: Pick<DataFolder, "path" | "database">, tools: CheckTools): OperationFamily {
  const registry = new ProjectRegistry(database, path);

  return () => ({
    studioFormatOrLint: ({ cwd, relPath, tool }) => outcomeOf(async () => formatFile(tools.programs, registry.folderWithin(cwd), relPath, tool)),

    studioSecurityScanWorkspace: ({ cwd, dismissed }) => outcomeOf(async () => ({ findings: await scanFolderForSecrets(registry.folderWithin(cwd), dismissed) })),

    studioReadFilesState: ({ cwd }) => outcomeOf(async () => ({ filesState: await readFilesState(registry.folderWithin(cwd)) })),

    "ide:slopsquatting-scan": ({ workspaceRoot, checkOnlineRegistry }) => findLookAlikePackages(registry.folderWithin(workspaceRoot), checkOnlineRegistry),

    "ide:pre-deploy-launchpad-run": ({ workspaceRoot, ...request }) => checkBeforeDeploy({ compiler: tools.checks, build: (folder) => buildCopy({ programs: tools.programs, trials: join(path, "worktrees") }, folder) }, registry.folderWithin(workspaceRoot), request),
  });
}
