import { factsOfTool } from "#common/tools/all-tools.ts";
import { bridgeToolFacts } from "#common/tools/bridge-tools.ts";
import { codeToolFacts } from "#common/tools/code-tools.ts";
import { directorToolFacts } from "#common/tools/director-tools.ts";
import { gitToolFacts } from "#common/tools/git-tools.ts";
import { planToolFacts } from "#common/tools/plan-tools.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";

const ofProject = [codeToolFacts, gitToolFacts, planToolFacts, bridgeToolFacts, directorToolFacts];
const endings = new Set(["ask_user", "finish_task"]);

const withAffairs = new WeakSet<TaskFacts>();

/** To be called with each tool that has run beside the browser's. */
export function noteToolUsed(task: TaskFacts, tool: string): void {
  const isOfProject = factsOfTool(tool)?.files !== undefined || endings.has(tool) || ofProject.some((group) => Object.hasOwn(group, tool));
  if (!isOfProject) withAffairs.add(task);
}

/** Whether a task has worked with more than pages and its project: with the owner's records, notes, chats, services or devices. */
export function hasUsedAffairs(task: TaskFacts): boolean {
  return withAffairs.has(task);
}
