import { botManager } from "#bots/manager/bot-manager.ts";
import { promptUserText } from "#conversation/session/owners-words.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import type { RemotePrompt } from "#platform/windows/window-events.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { openBotConversation } from "../sessions/open-bot-conversation.ts";

/** Does here what the owner asked for on another of his devices, which gets the reply. */
export async function runRemotePrompt({ cloudCommandId, prompt, botId }: RemotePrompt): Promise<void> {
  const bot = botManager.getState().bots.find(({ id }) => id === botId);
  if (bot) {
    void botManager.selectBot(bot.id, undefined, true);
    openBotConversation(bot);
  }
  const reply = await runChatTurn(prompt, undefined, { isRemoteIncoming: true, ownersWords: promptUserText(prompt) });
  await deviceFleetManager.reportCloudCommandReply(cloudCommandId, { reply });
}
