import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { takesPictures } from "#models/clients/openai-compatible.ts";
import { isMultimodalModel } from "#models/local/local-model-catalogue.ts";
import { judgingModel } from "./judging-model.ts";

/** Whether the model that takes second looks for this task can see. Local servers don't refuse pictures for those that can't: they would guess. */
export function seesPictures(task: Pick<TaskFacts, "model">): boolean {
  const { provider, model } = judgingModel(task);
  return takesPictures(provider, model) && (provider !== "local" || model === "" || isMultimodalModel(model));
}
