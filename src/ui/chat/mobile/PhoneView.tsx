/*
 * Picks the phone's screen from frameLayout's phoneTab and gives each screen the actions it may
 * start. The actions that lead into a conversation uncover the chat first, because this view
 * stands in its place. A paired phone gets its own map, and no ways to the four plans or the bot
 * market.
 */
import { defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { activateBot, openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { startNewChatSession } from "#turn/sessions/start-new-chat-session.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { sendPanelPrompt, type SendPanelPrompt } from "../../docks/app/send-panel-prompt.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { BotsRosterView } from "./BotsRosterView.tsx";
import { HomeCockpit } from "../../phone/HomeCockpit.tsx";
import { HomeMap } from "../../phone/HomeMap.tsx";
import { MobileMapView } from "./map/MobileMapView.tsx";
import { sayToActiveBot, sendDraftToActiveBot } from "./send-to-bot.ts";
import { SystemView } from "./SystemView.tsx";

/** What a phone shows in place of the chat. */
export function PhoneView() {
  const tab = useServiceState(frameLayout, ({ phoneTab }) => phoneTab);
  // Its projects, plans and market stand on the computer that works for it.
  const isGuest = isPairedPhone();
  if (tab === "cockpit") return <HomeCockpit />;
  if (tab === "map") return isGuest ? <HomeMap onSendPrompt={sendFromMap} /> : <MobileMapView onSendPrompt={sendPrompt} />;
  // Whatever tab is left after these checks gets the bots' roster, so a new tab needs its own
  // branch above.
  if (tab === "system") return <SystemView />;
  return (
    <BotsRosterView
      onSelectBotForChat={openBot}
      onOpenFourPlans={isGuest ? undefined : openFourPlans}
      onOpenBotMarket={isGuest ? undefined : openBotMarket}
      onSendPrompt={sendDraftToActiveBot}
      onSpeak={sayToActiveBot}
    />
  );
}

/**
 * Uncovers the chat before sending, then hands the arguments and the result through unchanged.
 */
const sendPrompt: SendPanelPrompt = (...prompt) => {
  frameLayout.uncoverChat();
  return sendPanelPrompt(...prompt);
};

/** What he begins on the map has nothing to do with the chat that he was in, which may be for another company. */
const sendFromMap: SendPanelPrompt = (prompt, about) => {
  const projectId = homeMission.getState().mission?.projectId ?? "";
  // The session must exist and carry its project before the prompt goes out. In the call below,
  // sessionId comes after the spread, so it wins over one that about may bring.
  const { id: sessionId } = startNewChatSession(defaultStudioBotId);
  chatStore.updateSession(sessionId, (session) => ({ ...session, projectId }));
  return sendPrompt(prompt, { ...about, sessionId });
};

function openFourPlans(): void {
  sendWindowEvent("daravor-open-right-dock", { tab: "atlas", openFourPlans: true });
}

function openBotMarket(): void {
  sendWindowEvent("daravor-open-bot-market");
}

/**
 * The chat is uncovered even if activateBot finds no bot for the id; then no conversation is
 * opened and the chat stays as it was.
 */
function openBot(botId: string): void {
  frameLayout.uncoverChat();
  const bot = activateBot(botId);
  if (bot) openBotConversation(bot);
}
