import { isOnlyStop, isStopCommand, mayStopSomethingElse } from "#common/prompts/stop-command.ts";
import { saysHold, saysStop } from "#conversation/reading/closed-words.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { runningReviewWork } from "#plans/reviews/running-work.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { agreesToCard, answersApproval, asksOwner, isWaitingForOwner } from "../answers/answers-question.ts";
import { chatWaitingForDevice } from "../relay/remote-work.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { doEach } from "./do-each.ts";
import { haltChat } from "./halt-chat.ts";
import { haltTurn } from "./halt-turn.ts";
import { stopPlatform } from "./stop-all-activity.ts";
import { haltChatElsewhere, stopElsewhere } from "./stop-elsewhere.ts";
import { workIn } from "./work-in-chat.ts";

const stopped = "🛑 **Stopped immediately.**";
const whatTurnsHold = " Halted active stream, evicted queued GPU tasks, and cancelled background browser harvesters.";

/**
 * Whether the owner wants the studio to stop. Where nothing is at work, "Cancel it" and "Stop running the old script every night" are tasks
 * like any other.
 */
export function asksToStop(sessionId: string, text: string): boolean {
  if (!isStopCommand(text)) return saysNothingButStop(sessionId, text);
  if (agreesToCard(text) || (mayStopSomethingElse(text) && isAskedIn(sessionId))) return false;
  if (isAnythingAtWork() || isOtherWindowReplying(sessionId)) return true;
  // Nobody "cancels" what is read aloud: he has heard of something that he doesn't want.
  const isAboutSpeech = botVoiceEngine.getStatus().isSpeaking && !/\bcancel\b/i.test(text);
  return isOnlyStop(text) && (isAboutSpeech || !mayStopSomethingElse(text));
}

/** "Arrête tout", "Wait!" */
function saysNothingButStop(sessionId: string, text: string): boolean {
  if (!saysHold(text) || answersApproval(text) || isAskedIn(sessionId)) return false;
  if (saysStop(text) && (isAnythingAtWork() || botVoiceEngine.getStatus().isSpeaking)) return true;
  return workIn(sessionId) !== null && (saysStop(text) || !isWaitingForOwner());
}

/** Whether the chat waits for an answer, while another may be at work. */
function isAskedIn(sessionId: string): boolean {
  const last = messagesIn(sessionId).at(-1);
  return last !== undefined && asksOwner(last) && getRunningTurn()?.sessionId !== sessionId && !isOtherWindowReplying(sessionId);
}

function isAnythingAtWork(): boolean {
  const { waitingPrompts, platformProgress } = turnState.getState();
  return getRunningTurn() !== null
    || waitingPrompts.length > 0
    || (platformProgress !== null && !platformProgress.isStopped)
    || chatWaitingForDevice() !== null
    || runningReviewWork.getState().length > 0;
}

/** The owner typed "stop", which means all work, or "wait", which means what he sees in this chat. Gives the reply's text. */
export function stopByWord(sessionId: string, text: string): string {
  const isInOtherWindow = isOtherWindowReplying(sessionId);
  const isForAll = isStopCommand(text) || saysStop(text);
  const content = isForAll && (getRunningTurn() || isInOtherWindow) ? stopped + whatTurnsHold : stopped;
  if (isForAll) stopAll(sessionId, text);
  else doEach(() => isInOtherWindow && haltChatElsewhere(sessionId), () => haltChat(sessionId, "user_typed_hard_stop", { typed: text }));
  const { activeProvider: provider, activeModel: model } = loadSettings();
  const timestamp = Date.now();
  // The other window ends its reply itself, with all that it has written.
  if (!isInOtherWindow) chatStore.updateMessages(sessionId, (messages) =>
    messages.map((message) => (message.isStreaming ? { ...message, isStreaming: false } : message)));
  chatStore.appendMessages(
    sessionId,
    { id: newMessageId("stop_u"), role: "user", content: text, ownersWords: text, timestamp },
    { id: newMessageId("stop_a"), role: "assistant", content, timestamp, provider, model, isStreaming: false },
  );
  return content;
}

function stopAll(sessionId: string, text: string): void {
  if (isOtherWindowReplying(sessionId)) stopElsewhere(sessionId);
  else if (!isAnythingAtWork() && !botVoiceEngine.getStatus().isSpeaking) stopElsewhere();
  haltTurn("user_typed_hard_stop", { typed: text });
  doEach(stopPlatform);
}
