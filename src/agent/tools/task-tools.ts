import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { checklistStepSchema } from "#bots/manager/checklist.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** The turn ends with the question, and the owner's answer begins the next one. */
export const askUser: ExtendedTool = async (action, { logActivity }) => {
  const question = actionText(action, "question", "text", "content", "query").trim();
  if (!question) return '⚠️ ask_user needs a "question".';
  logActivity(action.tool, `Asked: ${question.slice(0, 160)}`);
  return botManager.pauseActiveTaskForUser(question);
};

const statusSchema = checklistStepSchema.shape.status;
const words = z.string().trim().min(1).optional().catch(undefined);
/** Models write a step as a text, or as a record with one of these names for its text. */
const stepSchema = z.union([
  z.string().transform((step) => ({ step })),
  z.object({ id: words, step: words, title: words, label: words, text: words, verification: words, status: statusSchema.optional().catch(undefined) })
    .transform(({ title, label, text, step = title ?? label ?? text, ...rest }) => ({ ...rest, step })),
]);
export const stepsSchema = z.array(stepSchema).catch([]).transform((steps) => steps.filter(({ step }) => step));

export const setTaskChecklist: ExtendedTool = async (action, { logActivity, signal }) => {
  const steps = stepsSchema.parse(action.steps ?? action.checklist ?? action.items);
  const stepKey = actionText(action, "stepId", "step", "target").trim();
  const status = statusSchema.safeParse(action.status).data;
  if (steps.length === 0 && !(stepKey && status)) {
    return '⚠️ set_task_checklist needs "steps", such as ["Open the shop","Order the tea"], or the "stepId" of one and its new "status": "in_progress", "done" or "failed".';
  }
  signal.throwIfAborted();
  const { summary } = await botManager.updateActiveTaskChecklist(steps, stepKey, status);
  logActivity(action.tool, steps.length > 0 ? `Planned ${steps.length} steps` : `${stepKey}: ${status}`);
  return `✅ ${summary}`;
};

export const updateStateMd: ExtendedTool = async (action, { logActivity, signal }) => {
  signal.throwIfAborted();
  const text = actionText(action, "content", "text", "notes", "summary");
  const { ok, botName } = await botManager.updateBotStateMarkdown("active", text);
  if (!ok) return '⚠️ update_state_md needs "content": the note to keep.';
  logActivity(action.tool, `Noted in the STATE.md of ${botName}`);
  return `✅ Noted in the STATE.md of ${botName}.`;
};

export const searchHistory: ExtendedTool = async (action, { logActivity }) => {
  const query = actionText(action, "query", "text", "target").trim();
  const { chatMatches, projectMatches } = projectHub.searchHistory({
    query,
    dateFrom: actionText(action, "dateFrom"),
    dateTo: actionText(action, "dateTo"),
    projectId: actionText(action, "projectId"),
  });
  logActivity(action.tool, `Searched the chats and plans for "${query}"`);
  if (chatMatches.length + projectMatches.length === 0) return `Nothing found for "${query}" in the chats and plans.`;
  return [
    ...chatMatches.map(({ timestamp, role, sessionTitle, snippet }) =>
      `- ${new Date(timestamp).toLocaleString()}, ${role === "user" ? "owner" : "you"} in "${sessionTitle}": ${escapeOutsideText(snippet)}`),
    ...projectMatches.map(({ projectName, file, excerpt }) => `- ${file} of ${projectName}: ${escapeOutsideText(excerpt)}`),
  ].join("\n");
};
