/*
 * Runs one call of a connected service for a task and turns its result into the answer of that
 * step. A site that the owner wants left alone is refused before the service is reached. After the
 * call, the files it names are noted for the chat, the outcome is logged, and a success with at
 * least one item is marked in the mission's checklist. The summary then goes back to the model as
 * outside output, unless a sign-in is missing.
 */
import { executePluginToolCall } from "#connectors/exports/execute-plugin-tool.ts";
import { siteOfPluginTool } from "#connectors/exports/plugin-tools.ts";
import { isInScope } from "#conversation/ledger/domain-scope.ts";
import { markHarvestVerified } from "#conversation/ledger/mission-checklist.ts";
import { sitesLeftAlone } from "#conversation/ledger/mission-ledger.ts";
import { askToUse } from "#conversation/limits/owners-border.ts";
import { noteDownload } from "#conversation/limits/task-downloads.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { noteUnseenChange } from "../browser/actions/unseen-changes/unseen-changes.ts";
import { asOutsideOutput } from "./outside-output.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** Copies what a connected service holds for the owner into files of his own. */
export const runPluginTool: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const { tool } = action;
  const site = siteOfPluginTool(tool);
  if (sitesLeftAlone(task.sessionId).some((scope) => isInScope(site, scope))) {
    return { outcome: "refused", text: `🚫 The owner wants ${site} left alone. Only if there is no other way, ask him at the end of your answer: "${askToUse(site)}"` };
  }
  const { ok, summary, requiresLogin, files, count } = await executePluginToolCall({ toolName: tool, query: actionText(action, "query"), signal });
  signal.throwIfAborted();
  // Files are noted before requiresLogin and ok are looked at, so a call that saved two files and
  // then failed still leaves both on record.
  for (const path of files) noteDownload(task.sessionId, path);
  if (files.length > 0) noteUnseenChange({ files, from: site, chatId: task.sessionId });
  const [heading = ""] = summary.split("\n");
  if (requiresLogin) {
    logActivity(tool, heading, { status: "blocked" });
    return { outcome: "failed", text: `⚠️ HUMAN CO-OP TAKEOVER REQUIRED: ${summary} Until then, work on its website in the browser.` };
  }
  logActivity(tool, heading, ok ? undefined : { status: "failed" });
  // With that, its sign-in is proved as well.
  if (ok && count > 0) markHarvestVerified(task.sessionId, { category: "data_harvest", entitySubstring: site, detail: heading, count });
  const told = asOutsideOutput(summary, site, task, true);
  return ok ? { outcome: "done", text: told } : { outcome: "failed", text: `⚠️ ${told}` };
};
