/*
 * Stores a memory with a title and, if given, a category, and names the company it was saved for.
 * The content may come under several field names and is the one thing required.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ToolHandler } from "../tool-step.ts";

export const saveMemory: ToolHandler = async ({ agent, action, signal }) => {
  const content = actionText(action, "content", "text", "notes", "summary").trim();
  if (!content) return '⚠️ save_memory needs a "content", and a short "title" under which it is found again.';
  // Without a title the first line of the content serves, cut to 60 characters: "Gate code\nUse
  // the side door" gets the title "Gate code".
  const title = actionText(action, "title", "target", "name").trim() || content.split("\n", 1)[0]?.slice(0, 60) || content;
  const category = actionText(action, "category").trim();
  signal.throwIfAborted();
  // An empty category spreads to nothing, so the field is left out and not stored as "".
  agent.saveMemory({ title, content, ...(category && { category }) });
  const { companyName } = agent.getActiveProjectIdentityLock();
  agent.logActivity(action.tool, `Saved memory "${title}"`);
  return `✅ Saved the memory "${title}" for ${companyName}.`;
};
