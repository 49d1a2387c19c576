import { z } from "zod";
import type { SecurityFinding, SlopsquattingReport } from "#common/operations/studio-operations.ts";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { scanTextForSecretLeaks } from "#common/security/secret-leaks.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { observable } from "#platform/state/observable.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { normalizeProjectPath } from "#projects/hub/project-names.ts";
import { auditResponseHeaders } from "./header-audit.ts";

export interface SecurityShieldSnapshot {
  status: "red" | "amber" | "green";
  criticalCount: number;
  warningCount: number;
  /** The open ones, worst first. */
  findings: SecurityFinding[];
  lastScannedAt: number | null;
  lastScannedTarget: string;
}

const severities = ["critical", "warning", "info"] as const;
const mostTold = 20;

/** By the project's id, else by its folder, the marks of what the owner doesn't want to hear of again. */
const dismissals = storedRecord({
  key: "daravor_dismissed_findings_v1", schema: entriesByName(entriesOf(z.string())), initial: {},
});

/** What leaks secrets of the project that was looked at last, or leaves its app open. */
export class SecurityShieldStore {
  #folder = "";
  #findings = new Map<string, SecurityFinding>();
  readonly #snapshot = observable<SecurityShieldSnapshot>({
    status: "green", criticalCount: 0, warningCount: 0, findings: [], lastScannedAt: null, lastScannedTarget: "",
  });

  getSnapshot = this.#snapshot.getState;
  getState = this.#snapshot.getState;
  subscribe = this.#snapshot.subscribe;

  /** What was found in another project doesn't belong to this one. */
  turnTo(folder: string): void {
    if (this.isAt(folder)) return;
    this.#folder = folder;
    if (this.#findings.size > 0) this.clearAll();
  }

  isAt(folder: string): boolean {
    return normalizeProjectPath(folder) === normalizeProjectPath(this.#folder);
  }

  ingestFileScan(filePath: string, text: string): SecurityFinding[] {
    return this.#replace(filePath.replaceAll("\\", "/"), scanTextForSecretLeaks(filePath, text, new Set(this.dismissedIn(this.#folder))));
  }

  ingestHeaderAudit(url: string, headers: Parameters<typeof auditResponseHeaders>[1]): SecurityFinding[] {
    return this.#replace(url, auditResponseHeaders(url, headers));
  }

  /** What the running app's answer left open, once nobody answers there any more. */
  forgetSource(source: string): void {
    this.#replace(source, []);
  }

  async scanWorkspaceViaDesktopShell(cwd: string): Promise<SecurityShieldSnapshot> {
    this.turnTo(cwd);
    const scan = await getShellBridge()?.studioSecurityScanWorkspace?.({ cwd, dismissed: this.dismissedIn(cwd) }).catch(() => null);
    if (scan?.ok) this.takeFolderScan(cwd, scan.findings);
    return this.getSnapshot();
  }

  /** What was found in files before and isn't there any more has been mended. */
  takeFolderScan(cwd: string, findings: readonly SecurityFinding[]): void {
    if (!this.isAt(cwd)) return;
    const ofTheApp = [...this.#findings.values()].filter(({ source }) => /^https?:/i.test(source));
    this.#findings = new Map([...ofTheApp, ...findings].map((finding) => [finding.id, finding]));
    this.#tell(cwd || "workspace");
  }

  dismissedIn(folder: string): string[] {
    const all = dismissals.getState();
    return folder ? [...new Set(keysOf(folder).flatMap((key) => all[key] ?? []))] : [];
  }

  /** For good, until the line changes. Another secret may stand behind it in the same file, which only a new scan finds. */
  dismissFinding(id: string): void {
    const finding = this.#findings.get(id);
    if (!finding) return;
    this.#findings.set(id, { ...finding, resolved: true });
    this.#tell();
    if (!this.#folder) return;
    const [key = ""] = keysOf(this.#folder);
    dismissals.update((all) => ({ ...all, [key]: [...new Set([...(all[key] ?? []), finding.mark ?? id])] }));
    void this.scanWorkspaceViaDesktopShell(this.#folder);
  }

  /** The owner wants to see again what he has dismissed in the project. */
  async recallDismissed(): Promise<void> {
    const recalled = keysOf(this.#folder);
    dismissals.update((all) => Object.fromEntries(Object.entries(all).filter(([key]) => !recalled.includes(key))));
    this.#findings = new Map([...this.#findings].map(([id, finding]) => [id, { ...finding, resolved: false }]));
    this.#tell();
    await this.scanWorkspaceViaDesktopShell(this.#folder);
  }

  clearAll(): void {
    this.#findings.clear();
    this.#tell(this.getSnapshot().lastScannedTarget);
  }

  #replace(source: string, all: SecurityFinding[]): SecurityFinding[] {
    const dismissed = this.dismissedIn(this.#folder);
    const found = all.map((finding) => ({ ...finding, resolved: dismissed.includes(finding.id) }));
    const others = [...this.#findings].filter(([, finding]) => finding.source !== source);
    this.#findings = new Map([...others, ...found.map((finding) => [finding.id, finding] as const)]);
    this.#tell(source);
    return found.filter(({ resolved }) => !resolved);
  }

  /** With a target when something was scanned. */
  #tell(target?: string): void {
    const rank = ({ severity }: SecurityFinding) => severities.indexOf(severity);
    const findings = [...this.#findings.values()].filter(({ resolved }) => !resolved)
      .toSorted((one, other) => rank(one) - rank(other) || other.detectedAt - one.detectedAt);
    const [criticalCount, warningCount] = ["critical", "warning"].map((wanted) => findings.filter(({ severity }) => severity === wanted).length) as [number, number];
    const status = criticalCount > 0 ? "red" : warningCount > 0 ? "amber" : "green";
    this.#snapshot.update((before) => ({
      ...before, status, criticalCount, warningCount, findings,
      ...(target !== undefined && { lastScannedAt: Date.now(), lastScannedTarget: target }),
    }));
    const securityShield = { status, criticalCount, warningCount, findings: findings.slice(0, mostTold) };
    void getShellBridge()?.studioUpdateSidekickContext?.({ projectPath: this.#folder, securityShield }).catch(() => {});
  }
}

/** Where the dismissals of a project stand, the newer place first: its folder may be moved. */
function keysOf(folder: string): string[] {
  const path = normalizeProjectPath(folder);
  const project = projectHub.getState().projects.find((known) => normalizeProjectPath(known.path) === path);
  return [...(project ? [project.id] : []), path];
}

export const securityShield = new SecurityShieldStore();

/** Looks for packages whose names only resemble known ones. */
export async function runSlopsquattingScan(request: { workspaceRoot: string; checkOnlineRegistry: boolean }): Promise<SlopsquattingReport> {
  const report = await getShellBridge()?.invoke("ide:slopsquatting-scan", request).catch(() => null);
  if (report?.ok) return report;
  return {
    ok: true, scannedAt: Date.now(), packagesChecked: 0, criticalCount: 0, warningCount: 0, blockedForDeploy: false, offlineDegraded: true, findings: [],
  };
}
