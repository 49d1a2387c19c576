import { jsonInReply } from "#common/text/json-in-reply.ts";
import { localModelHost } from "./local-model-host.ts";
import type { LocalStepRequest, LocalStepResult } from "./ollama-step.ts";

export interface LocalJsonStepRequest extends Omit<LocalStepRequest, "modelOverride"> {
  modelName?: string;
}

/** A local step whose answer holds one JSON object; `parsedJson` is missing when it doesn't. */
export async function runLocalJsonStep(
  { modelName, ...request }: LocalJsonStepRequest,
): Promise<LocalStepResult & { parsedJson?: unknown }> {
  const result = await localModelHost.runLocalOllamaStep({ ...request, modelOverride: modelName });
  const parsedJson = jsonInReply(result.text);
  return parsedJson === undefined ? result : { ...result, parsedJson };
}
