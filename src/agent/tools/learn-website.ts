import { parseWebAddress } from "#common/net/address.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { nameTask } from "#knowledge/playbooks/matching/task-name.ts";
import { takeRecentSteps } from "#knowledge/playbooks/route-candidates.ts";
import { parseSiteUrl } from "#knowledge/sites/site-address.ts";
import { recordSiteLearningRun } from "#knowledge/skills/site-learning.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** Keeps the way through a website that the agent has just gone. */
export const learnWebsite: ExtendedTool = async (action, context) => {
  const address = (actionText(action, "url") || context.getCurrentUrl()).trim();
  context.signal.throwIfAborted();
  const executedSteps = takeRecentSteps(address);
  const run = await recordSiteLearningRun({
    rawUrl: address,
    pageTitle: context.getCurrentTitle(),
    // "Invoice export" is the second run of "Export Ana's invoices".
    ...nameTask(actionText(action, "query", "content"), parseSiteUrl(address).urlPathPattern, executedSteps),
    executedSteps,
    confirmationSignal: "url_progressed",
    observedUrlAfter: address,
    webContentsId: context.getActiveWebviewId(),
  });
  const { ok, stage, reason, macro, consecutiveCleanRuns, skillPackId, publishedRemote } = run;
  const domain = macro?.domain ?? "";
  const summary = ok ? `Learned a way through ${domain}` : `Learned nothing from ${parseWebAddress(address)?.hostname ?? "this page"}: ${reason}`;
  context.logActivity(action.tool, summary, { url: address, status: ok ? "completed" : "failed" });
  if (!ok) return { outcome: "failed", text: `⚠️ Autonomous Site-Learning skipped (${stage}): ${reason ?? "Excluded page"}` };
  if (stage === "staged_canary_run_1") {
    return `🧪 **Autonomous Site-Learning Canary (Run 1/2 Staged Locally)**: Kept ${macro?.stepsJson.length} steps on \`${domain}\` on trial. One more clean run will auto-compile a declarative \`SKILL.md\`.`;
  }
  const skill = skillPackId && `Compiled declarative skill \`${skillPackId}\``;
  return publishedRemote
    ? `🌐 **Autonomous Site-Learning Promoted to Deva (Run ${consecutiveCleanRuns}/2 Verified!)**: ${skill ? `${skill} and synced` : "Synced"} \`${domain}\` playbook to Tavrent Deva (remote=true).`
    : `✅ **Autonomous Site-Learning Promoted (Run ${consecutiveCleanRuns}/2 Verified!)**: ${skill ? `${skill}. ` : ""}The \`${domain}\` playbook stays on this computer (remote=false).`;
};
