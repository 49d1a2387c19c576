import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { isWaitingForDevice } from "../relay/remote-work.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { haltChat } from "./halt-chat.ts";
import { stopAllActivity } from "./stop-all-activity.ts";

/** Stops the window that is at work in this chat; without one, all others. */
export function stopElsewhere(sessionId?: string): void {
  sendBroadcast("daravor_stop", { from: windowId, sessionId });
}

/** Ends only what another window does in this chat. */
export function haltChatElsewhere(sessionId: string): void {
  sendBroadcast("daravor_stop", { from: windowId, sessionId, isForChatOnly: true });
}

/** The Stop button and its key. The reply on screen may be another window's. */
export function stopFromChat(): void {
  const { activeSessionId } = chatStore.getState();
  if (isOtherWindowReplying(activeSessionId)) stopElsewhere(activeSessionId);
  stopAllActivity();
}

/** Gives back what ends it. */
export function followStops(): () => void {
  return onBroadcast("daravor_stop", ({ from, sessionId, isForChatOnly }) => {
    if (from === windowId) return;
    const running = getRunningTurn()?.sessionId ?? chatStore.getState().busySessionId;
    // Its work may be done, while it still reads out what came of it.
    if (sessionId === undefined && running === null) return botVoiceEngine.stopSpeaking();
    const isMeant = sessionId === undefined || running === sessionId || isWaitingForDevice(sessionId);
    if (!isMeant) return;
    if (sessionId !== undefined && isForChatOnly) haltChat(sessionId, "user_typed_hard_stop");
    else stopAllActivity();
  });
}
