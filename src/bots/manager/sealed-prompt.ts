import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { BotRecord } from "./bot-records.ts";

/** By the package. Stored nowhere, and shown to nobody but the model. */
const opened = new Map<string, string>();

/** Opens a sealed bot's prompt for the turn that it answers. */
export async function openSealedPrompt(bot: BotRecord | undefined): Promise<void> {
  const encryptedPayload = bot?.sealedDaravorBase64;
  if (!encryptedPayload || opened.has(encryptedPayload)) return;
  const answer = await getShellBridge()?.openSealedBotPrompt?.({ encryptedPayload }).catch(() => null);
  if (answer?.ok) opened.set(encryptedPayload, answer.systemPrompt);
}

/** What the bot is, in its maker's words, with what the owner has taught it since. */
export function rolePromptOf({ sealedDaravorBase64 = "", systemPrompt }: BotRecord): string {
  return `${opened.get(sealedDaravorBase64) ?? ""}\n\n${systemPrompt.trim()}`.trim();
}
