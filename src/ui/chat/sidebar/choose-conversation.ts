import { chatStore } from "#conversation/session/chat-store.ts";
import { laterPart } from "#platform/later-part.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { openChatWith } from "../coming-chat.ts";
import { messageToShow } from "../panel/message-to-show.ts";

const choosing = laterPart(() => import("./choose-bot.ts"));

/** The chat opens, at its end or where the message stands, and the studio turns to the bot that it belongs to. */
export function chooseConversation(sessionId: string, messageId?: string): void {
  frameLayout.uncoverChat();
  messageToShow.update(messageId ? { sessionId, messageId } : null);
  chatStore.setActiveSession(sessionId);
  void choosing.use(({ activateBotOfChat }) => activateBotOfChat(sessionId));
}

/** For the first screen, which may be clicked before the bots can open their chats. */
export function chooseBotLater(botId: string): void {
  openChatWith(choosing, ({ chooseBot }) => chooseBot(botId));
}

export function beginChatLater(botId: string): void {
  openChatWith(choosing, ({ beginChatWith }) => beginChatWith(botId));
}
