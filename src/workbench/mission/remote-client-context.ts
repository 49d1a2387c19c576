/** What a report tells of the studio's window. */
export interface ReportedContext {
  sessionCost: Pick<RemoteClientContext["sessionCost"], "sessionUsd" | "activeModel">;
  swarmBots: readonly { name: string; status: string; activeSection?: string | undefined; progressPct: number }[];
}

/** What the owner's phone shows of this window. */
export interface RemoteClientContext {
  availableProjects: { id: string; name: string; active: boolean; branchName?: string }[];
  projectPathById: Record<string, string>;
  swarmBots: {
    id: string;
    name: string;
    role: string;
    status: "coding" | "active" | "ready";
    /** The step that the bot works on. */
    activeSection?: string;
    worktreeBranch?: string;
    progressPct: number;
  }[];
  sessionCost: {
    sessionUsd: number;
    monthlyCreditsRemaining: number | null;
    activeModel: string;
    provider: string;
  };
  /** The newest plan that waits for the owner. */
  pendingPlanCard?: {
    planId: string;
    title: string;
    version: number;
    summary: string;
    bullets: string[];
    riskTier?: string;
  };
}
