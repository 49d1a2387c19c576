/** A plan as lists and its card in the chat show it. */
export interface PlanSummary {
  planId: string;
  sessionId: string;
  companyEntityId: string;
  projectPath?: string;
  title: string;
  version: number;
  status: "draft" | "pending_approval" | "approved" | "in_progress" | "completed" | "superseded";
  riskTier: "low" | "elevated";
  /** Nothing is done before the owner has said yes. */
  requiresApproval: boolean;
  topBullets: string[];
  totalSteps: number;
  completedSteps: number;
  canUndo?: true;
  canRedo?: true;
  updatedAt: number;
}
