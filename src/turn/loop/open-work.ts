import { botManager } from "#bots/manager/bot-manager.ts";
import { pendingHarvestSteps } from "#conversation/ledger/mission-checklist.ts";
import type { TurnRun } from "../turn-run.ts";

/** What the model leaves open when it stops acting; "" when it may stop. */
export function openWork(run: TurnRun): string {
  if (run.stepLog.length === 0) return "";
  const missing = pendingHarvestSteps(run.sessionId).map(({ label }) => label);
  if (missing.length > 0) {
    return `[⚠️ SYSTEM]: Not done yet: ${missing.join("; ")}. Go on, or say what keeps you from it.`;
  }
  if (!botManager.concernsActiveTask(run.prompt) || !botManager.hasIncompleteActiveTask()) return "";
  return "[⚠️ SYSTEM]: ACTIVE_TASK.md still has open steps. The owner has your answer. Call finish_task if all is done, ask_user if you need the owner, or go on.";
}
