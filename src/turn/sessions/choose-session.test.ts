// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { chooseSession } from "./choose-session.ts";
import { ensureProjectChatSession } from "./ensure-project-chat-session.ts";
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

it("keeps the bot on screen in a new chat and in a project's, whichever was just made", async () => {
  const [first, second] = botManager.getState().bots;
  chatStore.updateSessions(() => [chat("here", second?.id)]);
  chatStore.setActiveSession("here");
  vi.spyOn(botManager, "getActiveBot").mockReturnValue(first);
  expect(startNewChatSession().botId).toBe(second?.id);
  const project = await projectHub.upsertProjectFromIdentityLock({ companyName: "Tea", projectName: "Tea" });
  const chatWith = (botId?: string, isUntitled = false) => ({ ...chat(`${botId}'s`, botId), projectId: project?.id, isUntitled });
  const botIn = (...chats: ChatSession[]) => project && ensureProjectChatSession(project, chats).session.botId;
  expect(botIn()).toBe(second?.id);
  expect(botIn(chatWith(first?.id), chatWith(second?.id))).toBe(second?.id);
  expect(botIn(chatWith(first?.id, true))).toBe(second?.id);
  expect(botIn(chatWith(first?.id))).toBe(first?.id);
});
