import type { LaunchpadCheck, PreDeployLaunchpadReport, SecurityFinding } from "#common/operations/studio-operations.ts";
import type { BuildResult } from "#common/operations/tester-operations.ts";
import { counted } from "#common/text/counted.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import type { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import { readProjectFile } from "../projects/project-files.ts";
import { findLookAlikePackages } from "./look-alike-packages.ts";
import { readFilesState, scanFolderForSecrets } from "./scan-secrets.ts";

interface LaunchpadRequest {
  consoleErrorsCount: number | null;
  dismissed?: readonly string[] | undefined;
  createRollbackTag: boolean;
  skipTscForFastAudit: boolean;
}

type Finding = Pick<LaunchpadCheck, "severity" | "detail">;

const pass = (detail: string): Finding => ({ severity: "pass", detail });
const warn = (detail: string): Finding => ({ severity: "warn", detail });
const fail = (detail: string): Finding => ({ severity: "fail", detail });

interface CheckTools {
  compiler: CompilerChecks;
  /** Runs the project's build where that changes nothing of it. */
  build: (folder: string) => Promise<BuildResult>;
}

const longestReason = 1200;

/** Whether a project may go live, by what its folder tells. */
export async function checkBeforeDeploy({ compiler, build }: CheckTools, folder: string, request: LaunchpadRequest): Promise<PreDeployLaunchpadReport> {
  const { consoleErrorsCount, dismissed, createRollbackTag, skipTscForFastAudit } = request;
  let rollbackTag: string | null = null;
  let findings: SecurityFinding[] | undefined;
  const filesState = await readFilesState(folder);
  const checks = await Promise.all([
    timed("tsc", "TypeScript Type Check (tsc --noEmit)", true, () => (skipTscForFastAudit ? warn("Left out of this quick check.") : checkTypes(compiler, folder))),
    timed("build_ready", "Production Build Script Readiness", true, async () => (skipTscForFastAudit ? warn("Left out of this quick check.") : judgeBuild(await build(folder)))),
    timed("security_shield", "Active Security Shield (Secrets & Client Bundle)", true, async () => {
      findings = await scanFolderForSecrets(folder, dismissed);
      const critical = findings.filter(({ severity }) => severity === "critical");
      return critical.length === 0
        ? pass("0 critical secret or VITE_ exposure findings.")
        : fail(`BLOCKED: ${critical.length} critical finding(s): ${critical.slice(0, 3).map(({ source, line }) => (line ? `${source}:${line}` : source)).join(", ")}`);
    }),
    timed("slopsquatting", "Dependency / Slopsquatting Integrity Gate", true, async () => {
      const { criticalCount, findings } = await findLookAlikePackages(folder, false);
      return criticalCount === 0 ? pass("0 blocked typosquatted or hallucinated packages detected.") : fail(`BLOCKED: ${findings.map(({ detail }) => detail).join(" ")}`);
    }),
    timed("live_console", "Live Preview Console & CSP Smoke", true, () => {
      if (consoleErrorsCount === null) return warn("Not checked: the app isn't open in the browser.");
      return consoleErrorsCount === 0
        ? pass("0 uncaught runtime/CSP console errors on live preview.")
        : fail(`BLOCKED: ${consoleErrorsCount} uncaught console/CSP error(s).`);
    }),
    timed("rollback_tag", "Instant Rollback Checkpoint", false, async () => {
      if (!createRollbackTag) return pass("A checkpoint is saved when you deploy.");
      rollbackTag = (await new CheckpointStore(folder).create("pre-deploy", new Date())).tag;
      return pass(`Saved as "${rollbackTag}".`);
    }),
  ]);
  return {
    ok: true, readyToDeploy: checks.every(({ passed, blocking }) => passed || !blocking), ranAt: Date.now(), workspaceRoot: folder, rollbackTag, checks, findings, filesState,
  };
}

async function timed(id: string, label: string, blocking: boolean, check: () => Finding | Promise<Finding>): Promise<LaunchpadCheck> {
  const startedAt = Date.now();
  const found = await Promise.resolve().then(check).catch((error: unknown) => fail(reasonOf(error)));
  return { id, label, blocking, ...found, passed: found.severity !== "fail", durationMs: Date.now() - startedAt };
}

/** With the studio's own compiler: what lies in the project's folder would be run unseen. */
async function checkTypes(compiler: CompilerChecks, folder: string): Promise<Finding> {
  if (readProjectFile(folder, "tsconfig.json") === null) return pass("The project has no TypeScript.");
  const [first, ...others] = await compiler.findTypeErrors(folder);
  return first ? fail(`BLOCKED: ${others.length + 1} type error(s). ${first.filePath}:${first.line}: ${first.message}`) : pass("0 type errors.");
}

function judgeBuild({ result, output, seconds }: BuildResult): Finding {
  if (result === "none") return pass("The project has nothing to build.");
  if (result === "built") return pass(`"npm run build" works. It took ${counted(seconds, "second")}.`);
  if (result === "unsure") return warn(`"npm run build" fails where it can't reach the project's data, so try it yourself. ${output.slice(-longestReason)}`);
  if (result === "unfinished") return warn(`"npm run build" hadn't ended after ${counted(seconds, "second")}.`);
  return fail(`BLOCKED: "npm run build" fails. ${output.slice(-longestReason)}`);
}
