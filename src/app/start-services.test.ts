// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { ArchivedSession } from "#common/operations/chat-archive-operations.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { runAgentLoop } from "#turn/loop/agent-loop.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { openBotConversation } from "#turn/sessions/open-bot-conversation.ts";
import { turnState } from "#turn/turn-state.ts";
import { firstServices } from "./first-services.ts";
import { openNewChat } from "./open-new-chat.ts";
import { runServices } from "./run-services.ts";
import { services as laterServices } from "./start-services.ts";

/**
 * First screen's services before the later ones, all in one run.
 */
const services = [...firstServices, ...laterServices];

// No model is asked; the tests just look at whether a turn got as far as the loop.
vi.mock("#turn/loop/agent-loop.ts", () => ({ runAgentLoop: vi.fn(async () => "") }));

const message = { id: "m", role: "user", content: "Hello", timestamp: 1 };
const chat = (id: string, updatedAt: number, botId = ""): ArchivedSession =>
  ({ id, title: id, botId, createdAt: 1, updatedAt, messages: [message], provider: "", model: "" });
/**
 * The chat on screen is not the newest one, so a start that simply opened the newest would be
 * noticed.
 */
const stored = [chat("newest", 3), chat("on screen", 2), chat("bot's", 1, "vyra_cofounder")];

const loadArchive = vi.fn<() => Promise<ArchivedSession[]>>();
/**
 * Set when the archive is asked for its chats. Calling it is the moment the stored chats arrive,
 * so a test can act before that.
 */
let answer: (chats: ArchivedSession[]) => void;
/**
 * Does nothing until a test has started the services, so the clean-up can call it in any case.
 */
let end = () => {};

beforeEach(() => {
  loadArchive.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  setShellBridge({ chatArchiveLoadSessions: loadArchive } as Partial<ShellBridge> as ShellBridge);
  // The stores are shared by all tests here, so each begins without chats and with the same one on
  // screen.
  chatStore.updateSessions(() => []);
  chatStore.setActiveSession("on screen");
});
afterEach(() => {
  end();
  vi.clearAllMocks();
  // Takes the pop-out's query off the address again, or the next test would start as a pop-out
  // too.
  history.replaceState(null, "", "/");
});

it("gives a pop-out the owner's bots, and neither chats nor browser tabs", async () => {
  const told = vi.fn();
  botManager.subscribe(told);
  // The address has to name the pop-out before the services start, as it decides which of them
  // run.
  history.replaceState(null, "", "/?popout=system");
  end = runServices(services);
  expect(told).toHaveBeenCalled();
  // The archive was never asked, and no browser tab was opened.
  expect([loadArchive.mock.calls, dockedBrowserAgent.tabs]).toEqual([[], []]);
});

it("begins no chat in place of the stored ones, and offers the task that a crash cut off", async () => {
  const task = { sessionId: "newest", completedSteps: 1, originalPrompt: "Count the tea" };
  inflightTask.update(() => task);
  end = runServices(services);
  // Not awaited: the message is held until the chats are there, and they come further down.
  void sendChatMessage("Good morning");
  // Real time, in which a chat begun too early or a task offered too early would show itself.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(chatStore.getState()).toMatchObject({ sessions: [], activeSessionId: "on screen", isLoading: true });
  expect(turnState.getState().crashRecovery).toBeNull();

  answer(stored);
  // The held message goes to the chat that was on screen, not to a new one.
  await vi.waitFor(() => expect(runAgentLoop).toHaveBeenCalledWith(expect.objectContaining({ sessionId: "on screen" })));
  expect(chatStore.getState().sessions).toHaveLength(stored.length);
  // The task is offered once its chat has been loaded.
  expect(turnState.getState().crashRecovery).toEqual(task);
  expect(loadSettings().hasCompletedOnboarding).toBe(true);
});

it("offers a cut-off task until another window has taken it up, and none that another browser went on with", async () => {
  // Starts afresh with a task whose reply has the given id. The stored chat holds "first", the
  // owner's message and "last", in that order. The answer is given at once, so the archive must
  // have been asked during the start.
  const load = async (replyId: string) => {
    turnState.patch({ crashRecovery: null });
    inflightTask.update(() => ({ sessionId: "newest", completedSteps: 1, originalPrompt: "Count the tea", replyId }));
    end = runServices(services);
    answer([{ ...chat("newest", 3), messages: [{ ...message, id: "first", role: "assistant" }, message, { ...message, id: "last", role: "assistant" }] }]);
  };
  // The reply is the chat's last message, so nothing has happened since the cut.
  await load("last");
  await vi.waitFor(() => expect(turnState.getState().crashRecovery).not.toBeNull());
  // A second channel of the same name stands for the other window; a channel does not hear its own
  // messages.
  const otherWindow = new BroadcastChannel("daravor_cut_off_task");
  otherWindow.postMessage({ sessionId: "newest", originalPrompt: "Count the tea" });
  await vi.waitFor(() => expect(turnState.getState().crashRecovery).toBeNull());
  otherWindow.close();
  // Ends the first run before the second starts, or two sets of services would work on the same
  // stores.
  end();

  // Messages follow this reply, so the chat went on elsewhere. The stored task is dropped and not
  // offered.
  await load("first");
  await vi.waitFor(() => expect(inflightTask.getState()).toBeNull());
  expect(turnState.getState().crashRecovery).toBeNull();
});

it.each([
  ["a bot", () => botManager.getState().bots.filter(({ id }) => id === "vyra_cofounder").forEach(openBotConversation), "bot's"],
  ["a new chat", openNewChat, expect.stringMatching(/^session_/)],
])("opens %s that was asked for before the chats were there", async (_, open, id) => {
  // The choice is made while the archive is still silent. The empty list shows that nothing is
  // begun yet; after the answer, the choice wins over the chat that was on screen.
  end = runServices(services);
  open();
  expect(chatStore.getState().sessions).toEqual([]);
  answer(stored);
  await vi.waitFor(() => expect(chatStore.getState()).toMatchObject({ isLoading: false, activeSessionId: id }));
});
