import type { PlanArtifact, PlanChecklistItem, PlanRevision, PlanSummary } from "#common/plans/plan-record.ts";

/** "smart_gate", "plan_first" or "auto_execute": when a plan waits for the owner's word. */
export type PlanGateMode = string;

/** What every change of a plan may say. Without a company it is the one on screen. */
interface PlanPlace {
  planId?: string;
  companyEntityId?: string;
  sessionId?: string;
  projectPath?: string;
}

interface PlanWriting extends PlanPlace {
  title?: string;
  changeSummary?: string;
  /** A section that the new text leaves out is gone; else the merge puts it back. */
  allowSectionRemovals?: boolean;
  createNewSeparatePlan?: boolean;
  gateMode?: PlanGateMode;
  /** "both", "inline" or "dock". */
  displayMode?: string;
  /** The owner has approved the plan already. Never what a model says of itself. */
  explicitlyApproved?: boolean;
}

export interface PlanUpsertRequest extends PlanWriting {
  markdown: string;
  source?: PlanRevision["source"];
  reviewId?: string;
  isBrowserInteractiveOrManualCoop?: boolean;
  attachToSessionChat?: boolean;
  /** The steps as the owner found them when he began to write: what has been ticked since stays so. */
  stepsFound?: readonly PlanChecklistItem[];
}

export interface PlanSectionOperation {
  heading: string;
  content: string;
}

export interface PlanChecklistUpdate {
  /** Or the step's id. */
  label: string;
  status: PlanChecklistItem["status"];
}

export interface PlanPatchRequest extends PlanWriting {
  operations?: readonly PlanSectionOperation[];
  mermaidDiagram?: string;
  checklistUpdates?: readonly PlanChecklistUpdate[];
  /** The whole plan, for one that doesn't stand yet. */
  fallbackContent?: string;
}

export interface PlanUndoRequest extends PlanPlace {
  /** The revision to go back to; the one before the newest when missing. */
  targetVersion?: number;
}

export type PlanRedoRequest = PlanPlace;

export interface PlanMergeRequest extends Omit<PlanPlace, "planId"> {
  targetPlanId?: string;
  sourcePlanId: string;
  mergedTitle?: string;
  gateMode?: PlanGateMode;
  deleteSourceAfterMerge?: boolean;
}

interface SavedPlanResult {
  summary: PlanSummary;
  fullPlan: PlanArtifact;
}

export type PlanChangeResult<Success = object> = ({ ok: true } & SavedPlanResult & Success) | { ok: false; reason: string };

export interface PlansWorkspaceSnapshot {
  /** Of one company, the one saved last first. */
  plans: readonly PlanSummary[];
  /** They could not be fetched, so there may be more. */
  areIncomplete: boolean;
  /** The one that the agent goes on with; null while the company waits for a new plan. */
  activePlanId: string | null;
  /** The one that the owner looks at, which may be closed. */
  shownPlanId: string | null;
  /** What he is to see of a plan next. The screen takes it up with `takePlanView`. */
  wantedView: { planId: string; view: "diff" | "editor" } | null;
  /** The version that a screen shows, by plan. */
  selectedVersionByPlanId: Readonly<Record<string, number>>;
  unreadCount: number;
  activeCompanyEntityId: string;
  /** The next plan that the agent saves begins a new one. */
  isUnlockedForNewPlan: boolean;
}

/** How a saved plan shows itself. */
export interface PlanDisplayPolicy {
  incrementUnreadBadge: boolean;
  attachInlineChatPointer: boolean;
  autoOpenRightDock: boolean;
  /** The owner hasn't asked for it just now: what he writes in another tab of the dock stays in front, and this one gets a dot. */
  leavesOwnerAtWork?: boolean;
}
