import { someNames } from "#common/text/some-names.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { lastChangeFor, listChanges, type ProjectChange } from "#projects/take-back.ts";

const mostNamed = 10;

/** The change that a step takes back, or brings back: the one of its tag, else the chat's last. None where the tag is a checkpoint's. */
export async function findMeantChange(action: AgentAction, task: TaskFacts): Promise<ProjectChange | undefined> {
  const tag = actionText(action, "tag").trim();
  const changes = task.project ? await listChanges(task.project) : [];
  return tag ? changes.find(({ request }) => request === tag) : lastChangeFor(task.sessionId, changes, actionFlag(action, "bringBack"));
}

/** The step with what it is about, for whoever judges it: a tag says nothing. */
export async function aimAtChange(action: AgentAction, task: TaskFacts): Promise<{ action: AgentAction }> {
  const change = await findMeantChange(action, task);
  if (!change) return { action: { ...action, change: undefined } };
  const { title, files, isTakenBack } = change;
  return { action: { ...action, change: `${isTakenBack ? "Brings back" : "Takes back"} what was changed for “${title}”, in ${someNames(files, mostNamed)}` } };
}
