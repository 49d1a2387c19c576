import type { LaunchpadCheck, PreDeployLaunchpadReport, SlopsquattingReport } from "#common/operations/studio-operations.ts";
import { fetchThroughHost } from "#platform/http/host-fetch.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { checkFindings, runPreDeployLaunchpad } from "./launchpad.ts";
import { runSlopsquattingScan, securityShield, type SecurityShieldSnapshot } from "./security-shield.ts";

const longestAnswerMs = 4000;

interface ProjectToCheck {
  cwd: string;
  /** Of its app, where that runs. */
  address: string;
  /** Null while the app shows nowhere. */
  consoleErrorsCount: number | null;
  /** Where the owner's screen shows what was found in another project, that stays. */
  isAside?: boolean;
}

/** What was found in one project, as its files were then. */
export interface ProjectCheck {
  cwd: string;
  report: PreDeployLaunchpadReport;
  packages: SlopsquattingReport;
  /** Its files have changed since. */
  isOutdated: boolean;
}

const last = observable<ProjectCheck | null>(null);
/** As long as this window stands. */
export const lastProjectCheck: Observable<ProjectCheck | null> = last;

/** What each check is about, for somebody who doesn't program. */
const subjects: Partial<Record<string, string>> = {
  tsc: "Errors in the code", build_ready: "Build", security_shield: "Keys and passwords", slopsquatting: "Packages", live_console: "Errors in the page", rollback_tag: "Way back",
};

/** What was found in another project says nothing of this one. */
export function turnChecksTo(cwd: string): void {
  if (securityShield.isAt(cwd)) return;
  securityShield.turnTo(cwd);
  last.update(null);
}

/** Everything that may stand against going live: the folder, its packages, and the app that runs on this computer. */
export async function checkProject({ cwd, address, consoleErrorsCount, isAside = false }: ProjectToCheck): Promise<ProjectCheck> {
  if (!isAside || securityShield.isAt("")) turnChecksTo(cwd);
  const [packages, isRunning] = await Promise.all([
    runSlopsquattingScan({ workspaceRoot: cwd, checkOnlineRegistry: true }),
    auditRunningApp(cwd, address),
  ]);
  const report = await runPreDeployLaunchpad({ workspaceRoot: cwd, consoleErrorsCount: isRunning ? consoleErrorsCount : null });
  if (report.findings) securityShield.takeFolderScan(cwd, report.findings);
  const check = { cwd, report, packages, isOutdated: false };
  if (securityShield.isAt(cwd)) last.update(check);
  return check;
}

/** Notices that the project isn't any more what was checked; what has been mended leaves the findings. */
export async function followCheckedFiles(): Promise<void> {
  const check = last.getState();
  if (!check?.report.filesState) return;
  const read = await getShellBridge()?.studioReadFilesState?.({ cwd: check.cwd }).catch(() => null);
  if (!read?.ok || read.filesState === check.report.filesState || last.getState() !== check) return;
  last.update({ ...check, isOutdated: true, report: { ...check.report, filesState: read.filesState } });
  await securityShield.scanWorkspaceViaDesktopShell(check.cwd);
}

/** The checks with what is known beyond the report: the owner may have dismissed `findings`, and the packages' registry was asked. */
export function checksOf({ report, packages }: ProjectCheck, findings: SecurityShieldSnapshot | undefined): LaunchpadCheck[] {
  return report.checks.map((check) => {
    if (check.id === "security_shield" && findings) return checkFindings(findings);
    if (check.id !== "slopsquatting" || packages.packagesChecked === 0) return check;
    const found = packages.findings.map(({ detail }) => detail).join(" ");
    return { ...check, passed: !found, severity: found ? "fail" : "pass", detail: found ? `BLOCKED: ${found}` : "0 blocked typosquatted or hallucinated packages detected." };
  });
}

export function subjectOf({ id, label }: LaunchpadCheck): string {
  return subjects[id] ?? label;
}

/** Without the program on this computer, nobody has looked at the code. */
export function wasLookedAt({ report }: ProjectCheck): boolean {
  return !report.checks.some(({ id, severity }) => id === "tsc" && severity === "warn");
}

export interface ReleaseStanding {
  isReady: boolean;
  /** Something is known to stand against it. */
  isBlocked: boolean;
  /** A sentence for the owner, and for whoever puts the project online. */
  text: string;
}

const notChecked: ReleaseStanding = { isReady: false, isBlocked: false, text: "This version has not been checked." };

/** What is known of a project, as its files are now, before it goes live. */
export function describeReleaseStanding(cwd: string, check = last.getState(), findings = securityShield.getSnapshot()): ReleaseStanding {
  return judgeCheck(securityShield.isAt(cwd) ? check : null, findings);
}

/** What a check says of going live, also where the owner has turned to another project meanwhile. */
export function judgeCheck(check: ProjectCheck | null, findings = check === last.getState() ? securityShield.getSnapshot() : undefined): ReleaseStanding {
  if (!check || check.isOutdated) return notChecked;
  const against = checksOf(check, findings).filter(({ blocking, passed }) => blocking && !passed);
  if (against.length > 0) {
    return { isReady: false, isBlocked: true, text: `The checks found something against it: ${against.map((some) => subjectOf(some).toLowerCase()).join(", ")}.` };
  }
  return wasLookedAt(check) ? { isReady: true, isBlocked: false, text: "The checks found nothing against it." } : notChecked;
}

/** Answers whether the app runs. */
async function auditRunningApp(cwd: string, address: string): Promise<boolean> {
  if (!address) return false;
  const answer = await fetchThroughHost(address, { signal: AbortSignal.timeout(longestAnswerMs) }, true).catch(() => null);
  // The owner may have turned to another project.
  if (securityShield.isAt(cwd)) {
    if (answer?.ok) securityShield.ingestHeaderAudit(address, Object.fromEntries(answer.headers));
    else securityShield.forgetSource(address);
  }
  return answer !== null;
}
