import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";

const planIds = new WeakMap<TaskFacts, string>();
/** As the prompts say it that screens send for the owner. */
const namedPlan = /\b(?:planId(?:: |=)"|id: )([\w-]+)/;

/** The plan of the task that runs in this chat. It stays the same, whichever plan the owner looks at meanwhile. */
export function findPlanIdAtWork(sessionId: string): string | undefined {
  const task = getTaskAtWork();
  return task?.sessionId === sessionId ? (planIds.get(task) ?? namedPlan.exec(task.ownersWords)?.[1]) : undefined;
}

export function keepPlanAtWork(sessionId: string, planId: string): void {
  const task = getTaskAtWork();
  if (task?.sessionId === sessionId) planIds.set(task, planId);
}
