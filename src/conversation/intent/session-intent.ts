import { chatFact } from "../session/chat-fact.ts";
import { makeClassification, type TaskIntentClassification, type TaskIntentKind } from "./task-intent.ts";

export const taskKindLabels: Readonly<Record<TaskIntentKind, string>> = {
  casual_chat: "Chat",
  web_read_only_lookup: "Look something up",
  web_account_admin_action: "Change an account",
  web_data_harvest: "Collect data",
  xray_architecture_recon: "X-Ray an app",
  software_director_or_qa: "Build or test software",
};

/** What the prompt of each chat was last taken for. */
export const sessionIntents = chatFact<TaskIntentClassification | undefined>(undefined);
/** What the owner has said himself. */
export const intentOverrides = chatFact<TaskIntentKind | undefined>(undefined);
/** The session whose prompt was classified last. */
let currentSessionId = "default_session";

export function getSessionIntentClassification(sessionId = currentSessionId): TaskIntentClassification | undefined {
  return sessionIntents.get(sessionId);
}

export function storeIntentClassification(sessionId: string, classification: TaskIntentClassification): void {
  currentSessionId = sessionId;
  sessionIntents.set(sessionId, classification);
}

/** Does nothing when the session has been classified anew meanwhile. */
export function replaceIntentClassification(
  sessionId: string, guess: TaskIntentClassification, better: TaskIntentClassification,
): void {
  sessionIntents.update(sessionId, (current) => (current === guess ? better : current));
}

export function getIntentOverride(sessionId: string): TaskIntentKind | undefined {
  return intentOverrides.get(sessionId);
}

/**
 * The owner says what kind of task a session is about, the current one unless told otherwise. It holds for every later
 * prompt, until it is cleared; the classification stays as it is until the next prompt.
 */
export function setIntentOverride(kind?: TaskIntentKind, sessionId = currentSessionId): TaskIntentClassification | undefined {
  const known = getSessionIntentClassification(sessionId);
  intentOverrides.set(sessionId, kind);
  if (!kind) return known;
  const classification = makeClassification({
    kind,
    confidence: 1,
    isReadOnly: kind === "web_read_only_lookup",
    shouldReplyOverBridge: known?.shouldReplyOverBridge ?? false,
    normalizedGoal: known?.normalizedGoal || taskKindLabels[kind],
    source: "user_override",
  });
  // Another chat may be at work, and stays the current one.
  sessionIntents.set(sessionId, classification);
  return classification;
}
