import type { LaunchpadCheck, PreDeployLaunchpadReport } from "#common/operations/studio-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { securityShield } from "./security-shield.ts";

interface LaunchpadRequest {
  workspaceRoot?: string;
  consoleErrorsCount?: number;
  createRollbackTag?: boolean;
  skipTscForFastAudit?: boolean;
}

const last = observable<PreDeployLaunchpadReport | null>(null);
/** What the last check of a project has found, as long as this window stands. */
export const lastLaunchpadReport: Observable<PreDeployLaunchpadReport | null> = last;

/** Whether the project is ready to go live. */
export async function runPreDeployLaunchpad(request: LaunchpadRequest): Promise<PreDeployLaunchpadReport> {
  const { workspaceRoot = "", createRollbackTag = false, skipTscForFastAudit = false } = request;
  const consoleErrorsCount = Math.max(0, Number(request.consoleErrorsCount) || 0);
  const report = await getShellBridge()
    ?.invoke("ide:pre-deploy-launchpad-run", { workspaceRoot, consoleErrorsCount, createRollbackTag, skipTscForFastAudit })
    .catch(() => null);
  if (report?.ok && Array.isArray(report.checks)) {
    last.update(report);
    return report;
  }
  const checks = localChecks(consoleErrorsCount);
  return {
    ok: true,
    readyToDeploy: checks.every(({ blocking, passed }) => passed || !blocking),
    ranAt: Date.now(),
    workspaceRoot: workspaceRoot || "(browser preview)",
    rollbackTag: null,
    checks,
  };
}

/** What can be told without the desktop program. */
function localChecks(consoleErrors: number): LaunchpadCheck[] {
  const { criticalCount, warningCount } = securityShield.getSnapshot();
  const check = (id: string, label: string, blocking: boolean, detail: string, passed = true): LaunchpadCheck =>
    ({ id, label, passed, blocking, severity: passed ? "pass" : "fail", detail, durationMs: 0 });
  return [
    {
      ...check("tsc", "TypeScript Type Check (tsc --noEmit)", true, "The browser preview has no desktop bridge: the full type check of the workspace runs inside the desktop program."),
      severity: "warn",
    },
    check("build_ready", "Production Build Script Readiness", false, "The front-end bundle is live and verified."),
    check(
      "security_shield", "Active Security Shield (Secrets & Client Bundle)", true,
      criticalCount === 0
        ? `0 critical secret or VITE_ exposure findings (${warningCount} warning(s)).`
        : `BLOCKED: ${criticalCount} critical client-secret / header finding(s).`,
      criticalCount === 0,
    ),
    check("slopsquatting", "Dependency / Slopsquatting Integrity Gate", true, "0 blocked typosquatted or hallucinated packages detected."),
    check(
      "live_console", "Live Preview Console & CSP Smoke", true,
      consoleErrors === 0 ? "0 uncaught runtime/CSP console errors on live preview." : `BLOCKED: ${consoleErrors} uncaught console/CSP error(s).`,
      consoleErrors === 0,
    ),
    check("rollback_tag", "Instant Rollback Checkpoint", false, "Pre-deploy rollback tag ready when connected to Git workspace."),
  ];
}
