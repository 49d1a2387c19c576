import type { PreDeployLaunchpadReport, SlopsquattingReport } from "#common/operations/studio-operations.ts";
import { fetchThroughHost } from "#platform/http/host-fetch.ts";
import { runPreDeployLaunchpad } from "./launchpad.ts";
import { runSlopsquattingScan, securityShield } from "./security-shield.ts";

const longestAnswerMs = 4000;

interface CheckedProject {
  cwd: string;
  /** Of its app, where that runs. */
  address: string;
  consoleErrorsCount: number;
}

/** Everything that may stand against going live: the folder, its packages, and the app that runs on this computer. */
export async function checkProject({ cwd, address, consoleErrorsCount }: CheckedProject): Promise<{ report: PreDeployLaunchpadReport; packages: SlopsquattingReport }> {
  const [packages] = await Promise.all([
    runSlopsquattingScan({ workspaceRoot: cwd, checkOnlineRegistry: true }),
    securityShield.scanWorkspaceViaDesktopShell(cwd),
    auditRunningApp(address),
  ]);
  return { report: await runPreDeployLaunchpad({ workspaceRoot: cwd, consoleErrorsCount }), packages };
}

async function auditRunningApp(address: string): Promise<void> {
  if (!address) return;
  const answer = await fetchThroughHost(address, { signal: AbortSignal.timeout(longestAnswerMs) }, true).catch(() => null);
  if (answer?.ok) securityShield.ingestHeaderAudit(address, Object.fromEntries(answer.headers));
}
