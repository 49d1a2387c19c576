import { activateBot, openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { BotsRosterView } from "./BotsRosterView.tsx";
import { sendDraftToActiveBot } from "./send-to-bot.ts";
import { SystemView } from "./SystemView.tsx";

/** What a phone shows in place of the chat. */
export function PhoneView() {
  const tab = useServiceState(frameLayout, ({ phoneTab }) => phoneTab);
  return tab === "bots" ? <BotsRosterView onSelectBotForChat={openBot} onSendPrompt={sendDraftToActiveBot} /> : <SystemView />;
}

function openBot(botId: string): void {
  frameLayout.uncoverChat();
  const bot = activateBot(botId);
  if (bot) openBotConversation(bot);
}
