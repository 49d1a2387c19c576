// Not built yet.
import type { DockedBrowserAgent } from "../../browser/core/contract.ts";

export interface DirectorQaRunStart {
  signalId: string;
  signalTitle: string;
  milestoneId: string | undefined;
  targetUrl: string;
  targetRoutes: readonly string[] | undefined;
  signalContent: string;
  /** The run checks a fix; only such a run ends in a verdict by itself. */
  isFixReadyQaSession: boolean;
}

export async function refreshProjectPlanFromDisk(_agent: DockedBrowserAgent): Promise<void> {}

export function startDirectorQaRun(_agent: DockedBrowserAgent, _start: DirectorQaRunStart): void {}
