import { botManager } from "#bots/manager/bot-manager.ts";
import { completeMission } from "#conversation/ledger/mission-checklist.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { ExtendedTool } from "./extended-tools.ts";

export const finishTask: ExtendedTool = async (action, { logActivity, signal }) => {
  const summary = actionText(action, "summary", "content", "text", "notes") || "All steps in ACTIVE_TASK.md completed.";
  signal.throwIfAborted();
  completeMission(getTurnSessionId(), summary);
  await botManager.completeActiveTask(summary);
  logActivity(action.tool, `Completed ACTIVE_TASK.md: ${summary.slice(0, 160)}`);
  return `[✅ ACTIVE_TASK.md COMPLETED]: ${summary}`;
};
