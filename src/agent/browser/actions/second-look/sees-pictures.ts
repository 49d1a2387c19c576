import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { takesPictures } from "#models/clients/openai-compatible.ts";
import { isMultimodalModel } from "#models/local/local-model-catalogue.ts";
import { modelFromNowOn } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** Whether the model that takes second looks for this task can see. Local servers don't refuse pictures for those that can't: they would guess. */
export function seesPictures(task: Pick<TaskFacts, "model">): boolean {
  const { provider, model } = modelFromNowOn(task.model, loadSettings());
  return takesPictures(provider, model) && (provider !== "local" || model === "" || isMultimodalModel(model));
}
