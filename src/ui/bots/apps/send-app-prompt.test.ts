// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { sendAppPrompt } from "./send-app-prompt.ts";

vi.mock("#turn/send-chat-message.ts", () => ({ sendChatMessage: vi.fn() }));

it("reaches the bot in the company whose data the app shows", async () => {
  const { id: botId } = await botManager.programOrUpgradeBot({ name: "Tea" });
  const [ash, fir] = await Promise.all(["Ash", "Fir"].map((name) => projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name })));
  if (!ash || !fir) throw new Error("There are no projects.");
  chatStore.updateSessions(() => [newSession({ id: "in ash", title: "", botId }, ash)]);
  chatStore.setActiveSession("in ash");
  // The chat is read right after the call, without waiting: `sendAppPrompt` has to switch chats
  // before it returns.
  const placeFor = (workspaceId: string) => {
    sendAppPrompt(botId, workspaceId, "Remind them");
    return findSession(getCurrentChatSessionId())?.projectId;
  };
  expect(placeFor(ash.id)).toBe(ash.id);
  // The chat on screen already fits, so it is used again.
  expect(getCurrentChatSessionId()).toBe("in ash");
  // "default" is no project's id, so that prompt stays with the project on screen, which is Fir by
  // then.
  expect([placeFor(fir.id), placeFor("default"), placeFor(ash.id)]).toEqual([fir.id, fir.id, ash.id]);
  // One chat for Ash and one for Fir: going back to Ash must not start a third.
  expect(chatStore.getState().sessions).toHaveLength(2);
  expect(sendChatMessage).toHaveBeenCalledTimes(4);
});
