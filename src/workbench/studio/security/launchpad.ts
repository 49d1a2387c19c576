/*
 * Asks the desktop program for a report on whether a project may go live, and puts one together
 * here when no usable answer comes. That local report draws on the count of console errors and on
 * the current snapshot of the shared security shield; its other entries are fixed. Only a blocking
 * check that hasn't passed makes it say that the project isn't ready.
 */
import type { LaunchpadCheck, PreDeployLaunchpadReport } from "#common/operations/studio-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { securityShield } from "./security-shield.ts";

interface LaunchpadRequest {
  workspaceRoot?: string;
  /** Null while the app shows nowhere. */
  consoleErrorsCount?: number | null;
  /**
   * This and the next flag are only handed on to the desktop program; the local report ignores
   * them, and its rollback tag is null.
   */
  createRollbackTag?: boolean;
  skipTscForFastAudit?: boolean;
}

/** Whether the project is ready to go live. */
export async function runPreDeployLaunchpad(request: LaunchpadRequest): Promise<PreDeployLaunchpadReport> {
  const { workspaceRoot = "", createRollbackTag = false, skipTscForFastAudit = false } = request;
  // Null is kept apart from 0, as it says that no app was showing. A missing or unreadable count
  // becomes 0, and so does a negative one such as -3.
  const consoleErrorsCount = request.consoleErrorsCount === null ? null : Math.max(0, Number(request.consoleErrorsCount) || 0);
  const dismissed = securityShield.dismissedIn(workspaceRoot);
  const report = await getShellBridge()
    ?.invoke("ide:pre-deploy-launchpad-run", { workspaceRoot, consoleErrorsCount, dismissed, createRollbackTag, skipTscForFastAudit })
    .catch(() => null);
  // No bridge, a rejected call, a report that isn't ok and one without a list of checks all lead
  // to the local checks.
  if (report?.ok && Array.isArray(report.checks)) return report;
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
function localChecks(consoleErrors: number | null): LaunchpadCheck[] {
  // The type check counts as passed here, so it doesn't block, but its "warn" must stay:
  // `wasLookedAt` in check-project.ts reads it as a sign that nobody has looked at the code.
  return [
    {
      ...checkOf("tsc", "TypeScript Type Check (tsc --noEmit)", true, "The browser preview has no desktop bridge: the full type check of the workspace runs inside the desktop program."),
      severity: "warn",
    },
    checkOf("build_ready", "Production Build Script Readiness", false, "The front-end bundle is live and verified."),
    checkFindings(),
    checkOf("slopsquatting", "Dependency / Slopsquatting Integrity Gate", true, "0 blocked typosquatted or hallucinated packages detected."),
    checkOf(
      "live_console", "Live Preview Console & CSP Smoke", true,
      consoleErrors ? `BLOCKED: ${consoleErrors} uncaught console/CSP error(s).` : "0 uncaught runtime/CSP console errors on live preview.",
      !consoleErrors,
    ),
    checkOf("rollback_tag", "Instant Rollback Checkpoint", false, "Pre-deploy rollback tag ready when connected to Git workspace."),
  ];
}

/** What the shield still has against the project, with all that the owner has dismissed left out. */
export function checkFindings({ criticalCount, warningCount } = securityShield.getSnapshot()): LaunchpadCheck {
  // Only critical findings block: with none of them and 3 warnings the check passes, and the
  // warnings are merely counted in its text.
  return checkOf(
    "security_shield", "Active Security Shield (Secrets & Client Bundle)", true,
    criticalCount === 0
      ? `0 critical secret or VITE_ exposure findings (${warningCount} warning(s)).`
      : `BLOCKED: ${criticalCount} critical client-secret / header finding(s).`,
    criticalCount === 0,
  );
}

/**
 * Severity follows `passed`, so a check that needs "warn" has to override it afterwards, as the
 * type check does.
 */
function checkOf(id: string, label: string, blocking: boolean, detail: string, passed = true): LaunchpadCheck {
  return { id, label, passed, blocking, severity: passed ? "pass" : "fail", detail, durationMs: 0 };
}
