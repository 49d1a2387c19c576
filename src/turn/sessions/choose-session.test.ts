// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { chooseSession } from "./choose-session.ts";
import { startNewChatSession } from "./start-new-chat-session.ts";

const chat = (id: string, botId = ""): ChatSession =>
  ({ id, title: "", botId, createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" });

it("begins a chat of its own in a window that has none, whatever another window has opened", () => {
  keyValueStore.write("vyra_bot_active_session_id", "theirs");
  chatStore.updateSessions(() => [chat("theirs")]);
  const own = chooseSession({ sessionId: getCurrentChatSessionId() });
  expect(own.id).not.toBe("theirs");
  expect(chatStore.getState().activeSessionId).toBe(own.id);
});

it("gives a new chat to the bot on screen, not to the one that was just made", async () => {
  const [first, second] = botManager.getState().bots;
  chatStore.updateSessions(() => [chat("here", second?.id)]);
  chatStore.setActiveSession("here");
  vi.spyOn(botManager, "getActiveBot").mockReturnValue(first);
  expect(startNewChatSession().botId).toBe(second?.id);
});
