import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { botOfChat } from "#bots/manager/bot-of-chat.ts";
import { addSpokenWords } from "#conversation/session/composer-draft.ts";
import { chatOnScreenAt, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { answersOpenQuestion, answersUnseenApproval } from "#turn/answers/answers-question.ts";
import { takeChatOfQuestionElsewhere } from "#turn/answers/questions-elsewhere.ts";
import { activateBot, openBotConversationIn } from "#turn/sessions/open-bot-conversation.ts";
import { botCalledIn, withoutWakePhrase } from "#voice/listening/heard-words.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { handleInterfaceCommand } from "../commands/interface-commands.ts";
import { focusComposer } from "../composer/focus-composer.ts";
import { holdsBackSecret } from "../secure/secure-block.ts";
import { chooseConversation } from "../sidebar/choose-conversation.ts";
import type { SendText } from "./live-voice.ts";

/** What was said to the studio goes the way of what the owner types. */
export function routeSpokenSentence(text: string, { isOwners, begunAt }: { isOwners: boolean; begunAt: number }, send: SendText): void {
  const sentence = withoutWakePhrase(text);
  if (!sentence || handleInterfaceCommand(sentence)) return;
  // A film says "okay", too.
  if (!isOwners && answersOpenQuestion(chatOnScreenAt(begunAt), sentence)) {
    return showToast(`Was that you? Then say “Hey ${BrandConfig.assistantName}, ${sentence.replace(/[.!]$/, "").toLowerCase()}”.`, { tone: "waiting" });
  }
  if (answersUnseenApproval(sentence, begunAt)) return showToast("This question came up while you spoke. Please answer it again.", { tone: "waiting" });
  const chatThatAsks = isOwners && takeChatOfQuestionElsewhere(sentence);
  if (chatThatAsks) return turnToQuestion(chatThatAsks);
  const sessionId = turnToBot(botCalledIn(text)) ? getCurrentChatSessionId() : chatOnScreenAt(begunAt);
  const program = directPlatformRelay.getActiveDirectPlatform();
  // A coding program acts on each word: the owner reads it first, unless he wants it sent at once.
  const isForReview = program !== null && platformPersonaStore.getPersona(program.id).dictationSubmitMode === "paste_review";
  // About a secret he is asked in the text field.
  if (!isForReview && !holdsBackSecret(sentence)) return send(sentence, sessionId);
  addSpokenWords(sentence);
  focusComposer();
}

/** With a card of its own, this window goes on showing that: his next yes would still be for it. */
function turnToQuestion(sessionId: string): void {
  if (dockedBrowserAgent.getState().pendingApproval) return showToast("Two tasks ask you something. Press the button of the one that you mean.", { tone: "waiting" });
  chooseConversation(sessionId);
  showToast("It is this task that has asked you. Please answer it again.", { tone: "waiting" });
}

/** "Hey Max" is for Max, whoever the owner talks to just now, and about what he works on: Max's last chat may be another company's. */
function turnToBot(botId: string | undefined): boolean {
  const current = botOfChat(getCurrentChatSessionId())?.id ?? botManager.getState().activeBotId;
  const bot = botId && botId !== current ? activateBot(botId) : undefined;
  if (bot) openBotConversationIn(projectOnScreen(), bot);
  return bot !== undefined;
}
