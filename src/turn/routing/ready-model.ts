import type { AskModel } from "#conversation/intent/classify-task-intent.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { askAnyCloudModel, askCloudRouter } from "./cloud-reasoners.ts";
import { askOllamaRouter, findLocalReasoner, type LocalReasoner } from "./local-reasoner.ts";
import type { RouterQuestion, RouterReply } from "./route-request.ts";

const loadedModelMs = 6000;
/** What a message says is wanted within seconds: a slow machine leaves the cloud its time. */
const quickLocalMs = 1500;

/** Asks a model that answers at once: the local one if it is loaded, else one in the cloud. */
export async function askReadyModel(question: RouterQuestion, settings: AppSettings, local: LocalReasoner): Promise<RouterReply | null> {
  return (await askLoadedModel(question, local, loadedModelMs)) ?? askCloudRouter(question, settings);
}

async function askLoadedModel(question: RouterQuestion, { address, pick }: LocalReasoner, limitMs: number): Promise<RouterReply | null> {
  return pick?.isHot ? askOllamaRouter(address, pick.modelId, question, limitMs) : null;
}

/**
 * For short questions about the owner's words, whichever key he has. None where a local model has the chat: the reply would wait behind the
 * question, and the model read all anew.
 */
export function quickModel(settings: AppSettings): AskModel | undefined {
  if (settings.activeProvider === "local") return undefined;
  return async (asked) => {
    const question = { ...asked, longestAnswer: 240 };
    const isLocalOnline = localModelHost.getProfile().ollamaOnline;
    const reply = isLocalOnline ? await askLoadedModel(question, await findLocalReasoner(settings), quickLocalMs) : null;
    return reply?.raw ?? askAnyCloudModel(question, settings);
  };
}
