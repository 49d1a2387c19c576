import { z } from "zod";

export const taskIntentKindSchema = z.enum([
  "casual_chat", "web_read_only_lookup", "web_account_admin_action", "web_data_harvest", "xray_architecture_recon",
  "software_director_or_qa",
]);
export type TaskIntentKind = z.infer<typeof taskIntentKindSchema>;

/** What kind of task the owner means. Several guards go by it. */
export interface TaskIntentClassification {
  kind: TaskIntentKind;
  /** 0 to 1. */
  confidence: number;
  /** The task must change nothing. */
  isReadOnly: boolean;
  wantsReverseEngineeringOrVesk: boolean;
  /** The owner wants a plan to build software from what is inspected. */
  wantsSoftwareBuildPlan: boolean;
  /** The answer goes back to the coding agent that asked. */
  shouldReplyOverBridge: boolean;
  /** One line, cut. */
  normalizedGoal: string;
  source: "bridge_typed" | "user_override" | "fast_path" | "semantic_llm" | "offline_fallback";
  classifiedAt: number;
}

export interface IntentClassifierInput {
  userPrompt: string;
  sessionId: string;
  /** A coding agent sent the prompt and waits for the answer. */
  replyToBridge?: boolean | undefined;
  bridgeReadOnly?: boolean | undefined;
  /** The kind that the coding agent gave; anything but a `TaskIntentKind` counts as none. */
  bridgeIntentHint?: string | undefined;
  /** The owner has yet to say, or has said, what an X-Ray inspection may lead to. */
  hasPendingXRayGate?: boolean | undefined;
  hasApprovedXRayGrant?: boolean | undefined;
  directorQaEnabled?: boolean | undefined;
  /** What the docked browser shows. */
  currentUrl?: string | undefined;
}

type Verdict = Pick<TaskIntentClassification, "kind" | "confidence" | "source"> & Partial<TaskIntentClassification>;

/** Both X-Ray wishes follow from the kind, and the task changes something, unless the verdict says otherwise. */
export function makeClassification(verdict: Verdict): TaskIntentClassification {
  const isRecon = verdict.kind === "xray_architecture_recon";
  return {
    isReadOnly: false,
    wantsReverseEngineeringOrVesk: isRecon,
    wantsSoftwareBuildPlan: isRecon,
    shouldReplyOverBridge: false,
    normalizedGoal: "",
    classifiedAt: Date.now(),
    ...verdict,
  };
}
