import { botManager } from "#bots/manager/bot-manager.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { completeMission } from "#conversation/ledger/mission-checklist.ts";
import { actionFlag } from "#conversation/protocol/agent-action.ts";
import { lastWordsIn } from "#conversation/protocol/last-words.ts";
import { auditCodeChanges } from "./code-audit.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** The task ends with it, unless something speaks against the model's claim: then it goes on. */
export const finishTask: ExtendedTool = async (action, context) => {
  const { logActivity, signal, task, validateFinishTaskClaim } = context;
  const summary = lastWordsIn(action) || "All steps in ACTIVE_TASK.md completed.";
  const claim = validateFinishTaskClaim(summary);
  if (!claim.allowed) {
    logActivity(action.tool, `Rejected premature finish_task claim: ${claim.reason || "unverified save"}`, { status: "blocked" });
    const text = `[🚫 FINISH_TASK BLOCKED — UNVERIFIED COMPLETION CLAIM]: ${claim.reason}\n\nNever claim API keys or settings are saved unless a verified paste + Save confirmation occurred. Complete the remaining Save step cleanly, or call ask_user / report the exact blocker honestly.`;
    return { outcome: "refused", text };
  }
  const audit = actionFlag(action, "explicitlyApproved") ? undefined : await auditCodeChanges(summary, context);
  if (audit?.findings) return { outcome: "refused", text: audit.findings };
  signal.throwIfAborted();
  completeMission(task.sessionId, summary);
  await botManager.completeActiveTask(summary);
  logActivity(action.tool, `Completed ACTIVE_TASK.md: ${plainLine(summary).slice(0, 160)}`);
  return { outcome: "done", text: `[✅ ACTIVE_TASK.md COMPLETED]: ${summary}`, reason: audit?.missed };
};
