/*
 * Builds the text that lets an agent look at another project without working on it: where it is,
 * excerpts of its plans and the last things said in its chats. Secrets are hidden in the excerpts,
 * and the whole text is escaped at the end.
 */
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { oneLine } from "#common/text/one-line.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { messagesHere } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { companyNameOf, type ProjectRecord } from "../project-records.ts";

/**
 * Takes away the tags alone; what stands between them stays.
 */
const ownTags = /<\/?vyra_[^>]*>/gi;

/** What the agent may know of another company's project, and of its chats, while it works on this one. */
export function buildReadOnlyProjectReferenceSummary(project: ProjectRecord, chats: readonly ListedChat[]): string {
  const { name, path, targetUrl, masterPlanExcerpt, architecturePlanExcerpt } = project;
  // The messages of all chats are put in one order of time before the cut, so the last four may
  // come from different chats or all from one.
  const messages = chats
    .flatMap(messagesHere)
    .filter(({ content, isRoutedReceipt }) => !isRoutedReceipt && content.trim())
    .toSorted((one, other) => one.timestamp - other.timestamp)
    .slice(-4)
    .map(({ role, content }) => `- [${role.toUpperCase()}]: ${oneLine(content.replace(ownTags, "")).slice(0, 260)}`);
  // Secrets are hidden before the cut, as half a secret might no longer be recognised.
  const excerpt = (text: string) => oneLine(hideSecrets("plan.md", text).slice(0, 450));
  const lines = [
    `[🔗 READ-ONLY CROSS-COMPANY REFERENCE SNAPSHOT FROM "${companyNameOf(project)}" (${path})]`,
    `(IMPORTANT: You are STILL working inside the current active workspace. Use this read-only reference ONLY to answer or style/copy what the user asked, and DO NOT switch accounts or modify "${name}" files.)`,
    targetUrl && `- Reference Target URL: ${targetUrl}`,
    masterPlanExcerpt && `- Master Plan Excerpt: ${excerpt(masterPlanExcerpt)}`,
    architecturePlanExcerpt && `- Architecture Excerpt: ${excerpt(architecturePlanExcerpt)}`,
    messages.length > 0 && `- Recent Reference Messages:\n${messages.join("\n")}`,
  ];
  // Pages may have written into the plans and chats.
  return escapeOutsideText(lines.filter(Boolean).join("\n"));
}
