import { currentTask } from "../task/take-task-facts.ts";

export interface RepeatedToolCallRecord {
  callCount: number;
  /** The most that any of the calls has captured. */
  lastCapturedCount: number;
  lastExpectedTotal: number | null;
  updatedAt: number;
}

const records = new Map<string, RepeatedToolCallRecord>();

/** Counts how often a tool was called with the same parameters in a chat, and how far it got. */
export function trackRepeatedToolCall({ sessionId, toolName, paramSignature, capturedCount, expectedTotal }: {
  sessionId?: string;
  toolName: string;
  paramSignature: string;
  capturedCount: number;
  expectedTotal?: number | null;
}): RepeatedToolCallRecord {
  const key = JSON.stringify([sessionId || currentTask().sessionId, toolName, paramSignature]);
  const before = records.get(key);
  const record: RepeatedToolCallRecord = {
    callCount: (before?.callCount ?? 0) + 1,
    lastCapturedCount: Math.max(capturedCount, before?.lastCapturedCount ?? 0),
    lastExpectedTotal: expectedTotal ?? before?.lastExpectedTotal ?? null,
    updatedAt: Date.now(),
  };
  records.set(key, record);
  return record;
}
