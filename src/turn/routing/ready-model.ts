import type { AskModel } from "#conversation/intent/classify-task-intent.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { askCloudRouter } from "./cloud-reasoners.ts";
import { askOllamaRouter, findLocalReasoner, type LocalReasoner } from "./local-reasoner.ts";
import type { RouterQuestion, RouterReply } from "./route-request.ts";

const loadedModelMs = 6000;

/** Asks a model that answers at once: the local one if it is loaded, else one in the cloud. */
export async function askReadyModel(
  question: RouterQuestion, settings: AppSettings, { address, pick }: LocalReasoner,
): Promise<RouterReply | null> {
  const reply = pick?.isHot ? await askOllamaRouter(address, pick.modelId, question, loadedModelMs) : null;
  return reply ?? askCloudRouter(question, settings);
}

/** For `classifyTaskIntent`. None where the local model has the chat: its reply would wait behind the question. */
export function quickModel(settings: AppSettings): AskModel | undefined {
  if (settings.activeProvider === "local") return undefined;
  return async (question) => {
    const isLocalOnline = localModelHost.getProfile().ollamaOnline;
    const local = isLocalOnline ? await findLocalReasoner(settings) : { address: "", pick: null };
    const reply = await askReadyModel({ ...question, longestAnswer: 240 }, settings, local);
    return reply?.raw ?? null;
  };
}
