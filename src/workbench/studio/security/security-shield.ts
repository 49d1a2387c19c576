import type { SecurityFinding, SlopsquattingReport } from "#common/operations/studio-operations.ts";
import { scanTextForSecretLeaks } from "#common/security/secret-leaks.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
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

/** What leaks secrets of the owner's projects, or leaves their apps open. */
export class SecurityShieldStore {
  #findings = new Map<string, SecurityFinding>();
  readonly #snapshot = observable<SecurityShieldSnapshot>({
    status: "green", criticalCount: 0, warningCount: 0, findings: [], lastScannedAt: null, lastScannedTarget: "",
  });

  getSnapshot = this.#snapshot.getState;
  getState = this.#snapshot.getState;
  subscribe = this.#snapshot.subscribe;

  ingestFileScan(filePath: string, text: string): SecurityFinding[] {
    return this.#replace(filePath.replaceAll("\\", "/"), scanTextForSecretLeaks(filePath, text));
  }

  ingestHeaderAudit(url: string, headers: Parameters<typeof auditResponseHeaders>[1]): SecurityFinding[] {
    return this.#replace(url, auditResponseHeaders(url, headers));
  }

  async scanWorkspaceViaDesktopShell(cwd: string): Promise<SecurityShieldSnapshot> {
    const scan = await getShellBridge()?.studioSecurityScanWorkspace?.({ cwd }).catch(() => null);
    if (scan?.ok) {
      for (const finding of scan.findings) this.#findings.set(finding.id, finding);
      this.#tell(cwd || "workspace");
    }
    return this.getSnapshot();
  }

  dismissFinding(id: string): void {
    const finding = this.#findings.get(id);
    if (!finding) return;
    this.#findings.set(id, { ...finding, resolved: true });
    this.#tell();
  }

  clearAll(): void {
    this.#findings.clear();
    this.#tell(this.getSnapshot().lastScannedTarget);
  }

  #replace(source: string, found: SecurityFinding[]): SecurityFinding[] {
    const others = [...this.#findings].filter(([, finding]) => finding.source !== source);
    this.#findings = new Map([...others, ...found.map((finding) => [finding.id, finding] as const)]);
    this.#tell(source);
    return found;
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
    void getShellBridge()?.studioUpdateSidekickContext?.({ securityShield }).catch(() => {});
  }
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
