/*
 * Turns the latest changes of a project's files into one text per chat, so that a request can name
 * the tag to take back. readProjectChanges looks them up and stores the text, and
 * projectChangesBlock only reads it, so the lookup has to come first. An empty text means that
 * there is nothing to tell.
 */
import { someNames } from "#common/text/some-names.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { lastChangeFor, listChanges, type ProjectChange } from "#projects/take-back.ts";

const mostTold = 4;
const mostNamed = 4;

const changesOfProject = chatFact("");

/** "Take that back" is about files whose old text no request holds. */
export async function readProjectChanges(task: TaskFacts): Promise<void> {
  // A list that can't be read counts as empty, and the text of an earlier task is still replaced.
  const changes = task.project ? await listChanges(task.project).catch(() => []) : [];
  changesOfProject.set(task.sessionId, describe(task.sessionId, changes));
}

export function projectChangesBlock(sessionId: string): string {
  return changesOfProject.get(sessionId);
}

function describe(chat: string, changes: readonly ProjectChange[]): string {
  const last = lastChangeFor(chat, changes);
  // With C as this chat's last change and A, B, C in the list, the order is C, A, B.
  const told = [...new Set([...(last ? [last] : []), ...changes])].slice(0, mostTold);
  if (told.length === 0) return "";
  const lines = told.map((change) => {
    const { request, title, files, isTakenBack } = change;
    const state = [isTakenBack && "taken back: this tag brings it back", change.chat && change.chat !== chat && "in another chat"].filter(Boolean).join(", ");
    return `- "tag":"${request}" for “${title}”: ${someNames(files, mostNamed)}${state && ` (${state})`}`;
  });
  const first = last ? ": without a tag, the first of these" : "";
  return `[↩️ LAST CHANGES OF THE PROJECT'S FILES. "git_rollback_checkpoint" takes one back${first}]:\n${escapeOutsideText(lines.join("\n"))}`;
}
