import { someNames } from "#common/text/some-names.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { lastChangeFor, listChanges, type ProjectChange } from "#projects/take-back.ts";
import { workingFolder } from "./working-folder.ts";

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
  if (!change) return { action: { ...action, change: await describeWayBack(action, task) } };
  const { title, files, isTakenBack } = change;
  return { action: { ...action, change: `${isTakenBack ? "Brings back" : "Takes back"} what was changed for “${title}”, in ${someNames(files, mostNamed)}` } };
}

const ways = { changed: "changed back", added: "deleted", removed: "brought back" } as const;

/** A checkpoint puts back all files, also those that the owner has written since. */
async function describeWayBack(action: AgentAction, task: TaskFacts): Promise<string | undefined> {
  const tag = actionText(action, "tag").trim();
  const diff = await getShellBridge()?.checkpointDiff?.({ cwd: workingFolder(actionText(action, "cwd"), task), tag }).catch(asFailure);
  if (!tag || !diff?.ok) return undefined;
  const byStudio = new Set((task.project ? await listChanges(task.project) : []).flatMap(({ files }) => files));
  const named = Object.entries(ways).flatMap(([kind, way]) => {
    const files = diff.files.filter(({ change }) => change === kind).map(({ filePath }) => filePath);
    return files.length > 0 ? [`${way}: ${someNames(files, mostNamed)}`] : [];
  });
  const byOthers = diff.files.map(({ filePath }) => filePath).filter((file) => !byStudio.has(file));
  return [
    `All files of the project go back to the checkpoint (${named.join("; ") || "none has changed since"}).`,
    byOthers.length > 0 && `The assistant hasn't written these since, but the owner himself or another program: ${someNames(byOthers, mostNamed)}`,
  ].filter(Boolean).join(" ");
}
