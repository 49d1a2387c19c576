/*
 * Settles which model takes a task's second looks, from the task's model and the settings loaded
 * at each call, and whether its provider is local.
 */
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { modelFromNowOn, type ModelChoice } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** The model that takes second looks for a task. */
export function judgingModel({ model }: Pick<TaskFacts, "model">): ModelChoice {
  return modelFromNowOn(model, loadSettings());
}

export function isJudgedHere(task: Pick<TaskFacts, "model">): boolean {
  return judgingModel(task).provider === "local";
}
