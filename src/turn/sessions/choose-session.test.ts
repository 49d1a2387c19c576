// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { chooseSession } from "./choose-session.ts";
import { ensureProjectChatSession, findProjectChat } from "./ensure-project-chat-session.ts";
import { openBotConversation } from "./open-bot-conversation.ts";
import { openProjectThread } from "./open-project-thread.ts";
import { startNewChatSession } from "./start-new-chat-session.ts";
import { openProjectChat } from "./switch-active-workspace.ts";

/**
 * The least that a session needs. Tests spread it and add a project, a title or messages where
 * these matter.
 */
const chat = (id: string, botId = ""): ChatSession =>
  ({ id, title: "", botId, createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" });

it("begins a chat of its own in a window that has none, whatever another window has opened", () => {
  // Stands for another window that has stored its chat as the active one. This window must not
  // take it over, though the session exists in the shared list.
  keyValueStore.write("vyra_bot_active_session_id", "theirs");
  chatStore.updateSessions(() => [chat("theirs")]);
  const own = chooseSession({ sessionId: getCurrentChatSessionId() });
  expect(own.id).not.toBe("theirs");
  expect(chatStore.getState().activeSessionId).toBe(own.id);
});

it("keeps the bot on screen in a new chat and in a project's, whichever was just made", async () => {
  // The chat on screen belongs to the second bot while `getActiveBot` is made to name the first,
  // as after a bot was just made. Only with the two apart does it show which of them decides.
  const [first, second] = botManager.getState().bots;
  chatStore.updateSessions(() => [chat("here", second?.id)]);
  chatStore.setActiveSession("here");
  vi.spyOn(botManager, "getActiveBot").mockReturnValue(first);
  expect(startNewChatSession().botId).toBe(second?.id);
  const project = await projectHub.upsertProjectFromIdentityLock({ companyName: "Tea", projectName: "Tea" });
  const chatWith = (botId?: string, isUntitled = false) => ({ ...chat(`${botId}'s`, botId), projectId: project?.id, isUntitled });
  // Gives the bot of the chat that the project gets when it has just these chats.
  const botIn = (...chats: ChatSession[]) => project && ensureProjectChatSession(project, chats).session.botId;
  // Without a chat the project gets one with the bot on screen, and among several that bot's own
  // is taken. An untitled chat of the first bot goes to the second as well, but one with a title
  // stays with its bot.
  expect(botIn()).toBe(second?.id);
  expect(botIn(chatWith(first?.id), chatWith(second?.id))).toBe(second?.id);
  expect(botIn(chatWith(first?.id, true))).toBe(second?.id);
  expect(botIn(chatWith(first?.id))).toBe(first?.id);
  // In a window popped out for one bot, that bot counts even against a titled chat of another. The
  // address is put back afterwards, because the tests after this one share it.
  history.replaceState(null, "", `/?popout=${second?.id}`);
  expect(botIn(chatWith(first?.id))).toBe(second?.id);
  history.replaceState(null, "", "/");
});

it("brings news of a project into its own chat, also while an empty one of another project is on screen", async () => {
  const [tea, oak] = await Promise.all(["Tea", "Oak"].map((name) => projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name })));
  if (!tea || !oak) throw new Error("There are no projects.");
  const begun = { ...chat("begun"), projectId: tea.id, title: "Prices", messages: [{ id: "m", role: "user" as const, content: "Hi", timestamp: 0 }] };
  // The empty chat is untitled and on screen, so it would be the easy one to reuse. It belongs to
  // Oak, though, and news of Tea must pass it by.
  chatStore.updateSessions(() => [{ ...chat("empty"), projectId: oak.id, isUntitled: true }, begun]);
  chatStore.setActiveSession("empty");
  // Asked twice, since the first call could leave something behind that leads the second one
  // elsewhere.
  expect([1, 2].map(() => findProjectChat(tea).id)).toEqual(["begun", "begun"]);
  // When the turn is the owner's own, the chat that has already begun isn't chosen.
  expect(findProjectChat(tea, { isOwnersTurn: true }).id).not.toBe("begun");
});

it("opens a bot's own chat, also when the one it began has gone to another bot", async () => {
  const [first, second] = botManager.getState().bots;
  const project = await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectName: "Oak" });
  if (!first || !second || !project) throw new Error("There is nothing to choose from.");
  chatStore.updateSessions(() => [chat("second's", second.id)]);
  // The title is kept as it is now, to show further down that opening the project has renamed the
  // chat.
  const { id, title } = startNewChatSession(first.id, project);
  chatStore.setActiveSession("second's");
  // With the second bot's chat on screen, the project opens the chat that the first bot has just
  // begun, and hands it to the second bot.
  await openProjectChat(project);
  expect(findSession(id)).toMatchObject({ botId: second.id, title: "New Chat (Oak)" });
  expect(title).not.toBe("New Chat (Oak)");
  // The first bot's record still names the chat it has lost. Following that id blindly would open
  // a conversation with the second bot.
  openBotConversation({ ...first, conversationId: id });
  expect(findSession(getCurrentChatSessionId())?.botId).toBe(first.id);
});

it("stays in the project when the owner goes back to a bot that has a chat there", async () => {
  const [first, second] = botManager.getState().bots;
  const [ash, fir] = await Promise.all(["Ash", "Fir"].map((name) => projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name })));
  if (!first || !second || !ash || !fir) throw new Error("There is nothing to choose from.");
  // Belongs to the first bot unless another is given.
  const chatIn = (id: string, project: typeof ash, bot = first) => ({ ...chat(id, bot.id), projectId: project.id });
  chatStore.updateSessions(() => [chatIn("in ash", ash), chatIn("in fir", fir), chatIn("second's", fir, second)]);
  // The bot's record names "in ash" each time, so any other result comes from the project of the
  // chat on screen. The flags are added only for a bot that the owner has made himself.
  const openFrom = (id: string, isSelfProgrammed = false) => {
    chatStore.setActiveSession(id);
    openBotConversation({ ...first, conversationId: "in ash", ...(isSelfProgrammed && { isSelfProgrammed, isOfficial: false }) });
    return getCurrentChatSessionId();
  };
  // The second bot's chat is in Fir, and the first bot has one there too: that one wins over the
  // chat its record names.
  expect(openFrom("second's")).toBe("in fir");
  chatStore.updateSessions((chats) => chats.filter(({ id }) => id !== "in fir"));
  // What the owner's own bot keeps for him is there alone.
  expect(openFrom("second's", true)).toBe("in ash");
  // Now the first bot has no chat in Fir. It gets a new, empty one there rather than taking the
  // owner back to Ash.
  expect(findSession(openFrom("second's"))).toMatchObject({ botId: first.id, projectId: fir.id, messages: [] });
});

it("keeps a chat for each thread of a project, and begins one for a new topic", async () => {
  const project = await projectHub.upsertProjectFromIdentityLock({ companyName: "Elm", projectName: "Elm" });
  if (!project) throw new Error("There is no project.");
  // The project has a chat from before it had any threads. One of the threads has to take it over,
  // or its messages would belong to none.
  chatStore.updateSessions(() => [{ ...chat("so far"), projectId: project.id }]);
  const open = async (key: string) => {
    await openProjectThread(project, key);
    return findSession(getCurrentChatSessionId());
  };
  const brainstorm = await open("brainstorm");
  expect(brainstorm).toMatchObject({ title: "💡 Feature Brainstorm", projectId: project.id });
  // The architecture thread gets the earlier chat, even though the brainstorm was opened first and
  // began its own.
  expect((await open("architecture"))?.id).toBe("so far");
  // A key that is no built-in thread becomes a topic of its own, with the key in its title.
  const pricing = await open("Pricing");
  expect(pricing?.title).toBe("💬 Pricing");
  // A second visit finds the same chat again and doesn't begin another.
  expect((await open("brainstorm"))?.id).toBe(brainstorm?.id);
  const { threads = [] } = projectHub.getState().projects.find(({ id }) => id === project.id)?.workspaceState ?? {};
  // The order is that of the threads, not of the visits: architecture was opened second and stands
  // first. The third thread was never opened and has no chat, and the new topic comes at the end.
  expect(threads.map(({ sessionId }) => sessionId)).toEqual(["so far", brainstorm?.id, "", pricing?.id]);
});
