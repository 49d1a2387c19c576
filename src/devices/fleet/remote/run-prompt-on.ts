import type { PromptRequest } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { isOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { goesByCloud, hasCloudRoad } from "../cloud/goes-by-cloud.ts";
import { sendPromptByCloud } from "../cloud/prompts-by-cloud.ts";
import type { FleetCore, RemotePromptWork } from "../fleet-types.ts";
import { asSentFiles } from "./as-sent-files.ts";
import { OutOfReach, sendPrompt } from "./send-prompt.ts";

/** By the device's own door, or else by the cloud. Under one id, so that it runs once. */
export async function runPromptOn(core: FleetCore, target: FleetDevice, prompt: string, botId: string, work: RemotePromptWork): Promise<string> {
  const attachments = await asSentFiles(work.attachments ?? []);
  const asked: PromptRequest = {
    prompt, ownersWords: work.ownersWords, ...(work.pasted && { pasted: [...work.pasted] }), botId, promptId: work.promptId, isResumed: work.isResumed, isPlanOnly: work.isPlanOnly, asksFirst: work.asksFirst, chatId: work.chatId, projectId: work.projectId, ...(attachments.length > 0 && { attachments }),
  };
  if (!hasCloudRoad(core.getState(), target)) return sendPrompt(core, target, asked, work);

  const byCloud = () => {
    if (!isOwnersMainWindow()) throw new Error("By the cloud, it can be reached from the studio's first window alone.");
    return sendPromptByCloud(core, target, asked, work);
  };
  if (goesByCloud(core.getState())) return byCloud();
  return sendPrompt(core, target, asked, { ...work, onUnsent: undefined }).catch((error: unknown) => {
    if (error instanceof OutOfReach) return byCloud();
    throw error;
  });
}
