// Not built yet.
import type { RecordedWorkflowStep } from "#turn/loop/workflow-recorder.ts";

type WorkflowKind = "read_only" | "mutation";

export interface RecordedWorkflow {
  recordedSteps: readonly RecordedWorkflowStep[];
  userGoal: string;
  verifiedCompletion: boolean;
  verifiedCaptureOrSave: boolean;
  domProgressed: boolean;
  workflowKind: WorkflowKind;
  isReadOnlyWorkflow: boolean;
}

export interface PublishedWorkflow {
  /** Shared with other installations. */
  promotedPublicDomains: string[];
  savedLocalOnlyDomains: string[];
  workflowKind: WorkflowKind;
}

/** Turns the steps into a way through each site that can be gone again. May fail. */
export async function publishRecordedWorkflow({ workflowKind }: RecordedWorkflow): Promise<PublishedWorkflow> {
  return { promotedPublicDomains: [], savedLocalOnlyDomains: [], workflowKind };
}
