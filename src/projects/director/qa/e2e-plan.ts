export interface E2eTestAssertions {
  uiInteractionOk: boolean;
  network2xxOk: boolean;
  postReloadDbPersisted: boolean;
  cleanupVerified: boolean;
  negativeGuardOk?: boolean;
  consoleErrorCount: number;
  httpFailureCount: number;
}

export interface E2eQaTestCase {
  /** "TC-01" */
  id: string;
  module: string;
  title: string;
  route: string;
  /** "crud_workflow", "workflow_chain" and "db_persistence_reload" must prove that something was stored. */
  kind: string;
  sourcePlanRef: string;
  requiresMutation: boolean;
  requiresCleanup: boolean;
  syntheticPayload?: Record<string, unknown>;
  steps: string[];
  expectedOutcome: string;
  status: "pending" | "passed" | "failed" | "blocked" | "skipped";
  assertions?: E2eTestAssertions;
  findings?: string;
  reproductionSteps?: string[];
  checkedAt?: string;
}

/** A test of the whole app, as a user would go through it. */
export interface E2eQaPlan {
  runId: string;
  /** Every record that the run makes carries it. */
  syntheticTag: string;
  projectName: string;
  projectPath: string;
  testServerUrl: string;
  /** "" for none. */
  liveServerUrl: string;
  scope: "milestone" | "full_suite";
  targetMilestoneTitle?: string;
  sourcePlansUsed: string[];
  testCases: E2eQaTestCase[];
  createdAt: string;
  updatedAt: string;
  finalizedAt?: string;
}
