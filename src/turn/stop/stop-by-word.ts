import { chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { doEach } from "./do-each.ts";
import { haltTurn } from "./halt-turn.ts";
import { stopPlatform } from "./stop-all-activity.ts";

const stopped = "🛑 **Stopped immediately.**";
const whatTurnsHold = " Halted active stream, evicted queued GPU tasks, and cancelled background browser harvesters.";

/** The owner typed "stop". Gives the reply's text. */
export function stopByWord(sessionId: string, text: string): string {
  const content = getRunningTurn() ? stopped + whatTurnsHold : stopped;
  haltTurn("user_typed_hard_stop", text);
  doEach(stopPlatform);
  const { activeProvider: provider, activeModel: model } = loadSettings();
  const timestamp = Date.now();
  chatStore.updateMessages(sessionId, (messages) =>
    messages.map((message) => (message.isStreaming ? { ...message, isStreaming: false } : message)));
  chatStore.appendMessages(
    sessionId,
    { id: newMessageId("stop_u"), role: "user", content: text, ownersWords: text, timestamp },
    { id: newMessageId("stop_a"), role: "assistant", content, timestamp, provider, model, isStreaming: false },
  );
  return content;
}
