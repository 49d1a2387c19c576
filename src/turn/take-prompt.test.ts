// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { readsAs } from "../../tests/world/models/reads-as.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { humanControlHandoff } from "#agent/browser/handoff/human-control-handoff.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { composerDraft, takeDraft } from "#conversation/session/composer-draft.ts";
import { waitForOther } from "#devices/fleet/remote/open-question.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { auditReceipts } from "#platform/audit/audit-receipts.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { routeUnifiedChatIntent } from "./routing/intent-router.ts";
import { quickModel } from "./routing/ready-model.ts";
import { runChatTurn } from "./run-chat-turn.ts";
import { startTurns } from "./start-turns.ts";
import { haltTurn } from "./stop/halt-turn.ts";
import { stopAllActivity } from "./stop/stop-all-activity.ts";
import { turnState } from "./turn-state.ts";
import "./take-prompt.ts";

vi.mock("#models/clients/stream-chat-completion.ts");
vi.mock("./routing/intent-router.ts");
vi.mock("./routing/ready-model.ts");

const chat: ChatSession = { id: "here", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(quickModel).mockReturnValue(readsAs({ "No, the other Ana": { interrupts: true } }));
  takeDraft();
  chatStore.updateSessions(() => [chat]);
  chatStore.setActiveSession(chat.id);
});

it.each(["docked_ide", "vyra_local"] as const)("gives a prompt back that is stopped while a model finds out that it is for %s", async (target) => {
  vi.spyOn(directPlatformRelay, "getActiveDirectPlatform").mockReturnValue({ id: "cursor", name: "Cursor IDE", shortName: "Cursor" });
  const relay = vi.spyOn(directPlatformRelay, "sendDirectPlatformMessage");
  let answer = () => {};
  vi.mocked(routeUnifiedChatIntent).mockReturnValue(new Promise((resolve) => {
    answer = () => resolve({ target, cleanedText: "Fix the cart", reason: "", confidence: 1 });
  }));
  const turn = runChatTurn("Fix the cart");
  await vi.waitFor(() => expect(routeUnifiedChatIntent).toHaveBeenCalled());
  expect(turnState.getState().waitingPrompts).toMatchObject([{ text: "Fix the cart", sessionId: "here" }]);
  stopAllActivity();
  answer();
  await turn;
  expect(takeDraft().text).toBe("Fix the cart");
  expect(relay).not.toHaveBeenCalled();
  expect(streamChatCompletion).not.toHaveBeenCalled();
  expect(messagesIn("here")).toEqual([]);
});

it("gives the floor to the bot whose chat the owner writes in, whichever way he has come there", async () => {
  const max = await botManager.programOrUpgradeBot({ name: "Max" });
  await botManager.selectBot("vyra_cofounder", undefined, true);
  chatStore.updateSessions(() => [{ ...chat, botId: max.id }]);
  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "Hello", isAborted: false });
  await runChatTurn("Good morning");
  expect(botManager.getActiveBot()?.id).toBe(max.id);
});

it("doesn't begin what the owner stops in the same moment", async () => {
  await Promise.all([runChatTurn("Delete the old orders"), runChatTurn("stop")]);
  expect(streamChatCompletion).not.toHaveBeenCalled();
  expect(messagesIn("here")[0]?.content).toBe("stop");
});

it.each(["Cancel it", "Make it stop", "Stop running the old script every night"])("takes %j for a task where nothing is at work", async (prompt) => {
  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "It is off.", isAborted: false });
  expect(await runChatTurn(prompt)).toBe("It is off.");
  expect(await runChatTurn("Stop")).toContain("Stopped immediately.");
  expect(streamChatCompletion).toHaveBeenCalledOnce();
});

it.each(["OK, I'm signed in", "hey vyra i entered the code", "captcha done", "I approved it on my phone", "I logged you in to QuickBooks", "ok you're good to go", "Das Captcha hab ich gelöst"])("takes the browser back when the owner says %j", async (prompt) => {
  const work = workUntilStopped();
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalled());
  const stage = () => humanControlHandoff.getSnapshot().stage;
  dockedBrowserAgent.setControlMode("user");
  const next = runChatTurn("Done with the lamp? Then find a table");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  expect(stage()).toBe("HUMAN_CONTROL");
  expect(await runChatTurn(prompt)).toBe("");
  expect(stage()).toBe("SETTLING");
  dockedBrowserAgent.setControlMode("agent");
  stopAllActivity();
  await Promise.all([next, work]);
});

it("lets another window finish its reply in the chat first", async () => {
  vi.spyOn(directPlatformRelay, "getActiveDirectPlatform").mockReturnValue(null);
  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "Hello.", isAborted: false });
  chatStore.appendMessages("here", { id: "reply", role: "assistant", content: "One mo", timestamp: 0, isStreaming: true });
  const turn = runChatTurn("Hi there");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toMatchObject([{ text: "Hi there" }]));
  chatStore.patchMessage("here", "reply", { content: "One moment.", isStreaming: undefined });
  expect(await turn).toBe("Hello.");
  expect(messagesIn("here").map(({ content }) => content)).toEqual(["One moment.", "Hi there", "Hello."]);
});

it("answers what another window asks, whose reply waits for that", async () => {
  onTestFinished(startTurns());
  chatStore.appendMessages("here", { id: "reply", role: "assistant", content: "Is she gone? Then I delete her.", timestamp: 0, isStreaming: true });
  const answered = vi.fn();
  onTestFinished(onBroadcast("daravor_approval", (message) => void (message.type === "answered" && answered(message))));
  sendBroadcast("daravor_approval", { type: "asked", id: "q", sessionId: "here", tool: "click", site: "crm.test", text: 'Click "Delete client"', reason: "" });
  await vi.waitFor(() => expect(dockedBrowserAgent.pendingApproval).toMatchObject({ site: "crm.test", description: 'Click "Delete client"' }));
  const later = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  expect(await runChatTurn("yes")).toBe("");
  later.mockRestore();
  await vi.waitFor(() => expect(answered).toHaveBeenCalledWith({ type: "answered", id: "q", isApproved: true }));
  // That window writes his yes down, and the record holds it once.
  expect(auditReceipts.getState()).toEqual([]);
});

it("still asks on the phone what one window wants to know after the question of another is answered", async () => {
  onTestFinished(startTurns());
  chatStore.appendMessages("here", { id: "reply", role: "assistant", content: "One mo", timestamp: 0, isStreaming: true });
  const askedOnPhone = () => waitForOther("phone", "none", new AbortController().signal);
  const question = { type: "asked", sessionId: "here", tool: "click", site: "crm.test", reason: "" } as const;
  sendBroadcast("daravor_approval", { ...question, id: "tea", text: "Order tea" });
  sendBroadcast("daravor_approval", { ...question, id: "oak", text: "Order oak" });
  await vi.waitFor(async () => expect(await askedOnPhone()).toMatchObject({ text: "Order oak" }));
  sendBroadcast("daravor_approval", { type: "over", id: "oak" });
  await vi.waitFor(async () => expect(await askedOnPhone()).toMatchObject({ text: "Order tea" }));
  sendBroadcast("daravor_approval", { type: "over", id: "tea" });
  await vi.waitFor(async () => expect(await askedOnPhone()).toBeNull());
});

/** Answers when it is told to end, and the next one at once. */
function workUntilStopped(): Promise<string> {
  vi.spyOn(directPlatformRelay, "getActiveDirectPlatform").mockReturnValue(null);
  vi.mocked(streamChatCompletion)
    .mockImplementationOnce((...[, , , , , signal]) => new Promise((resolve) => {
      signal?.addEventListener("abort", () => resolve({ ok: false, text: "", isAborted: true }));
    }))
    .mockResolvedValue({ ok: true, text: "Sorry.", isAborted: false });
  return runChatTurn("Write to Ana");
}

const saidHere = () => messagesIn("here").map(({ content }) => content);

it("ends with its bot, whose rights it had", async () => {
  onTestFinished(startTurns());
  const max = await botManager.programOrUpgradeBot({ name: "Max" });
  chatStore.updateSessions(() => [{ ...chat, botId: max.id }]);
  const work = workUntilStopped();
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  await botManager.deleteOwnBot(max.id);
  await work;
  expect(saidHere()).toEqual(["Write to Ana", "Stopped."]);
});

it("lets a waiting prompt take the place of what runs, and the others keep theirs", async () => {
  const work = workUntilStopped();
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  const others = ["No sugar in mine", "Ana Reyes is meant"].map((prompt) => runChatTurn(prompt));
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(2));
  haltTurn("ui_stop_button", { next: turnState.getState().waitingPrompts[1]?.id ?? "" });
  await Promise.all([work, ...others]);
  expect(saidHere()).toEqual(["Write to Ana", "Stopped.", "Ana Reyes is meant", "Sorry.", "No sugar in mine", "Sorry."]);
});

it("lets a correction go before what waits in another chat, and a stop gives that back in its own", async () => {
  onTestFinished(startTurns());
  const inOther = (prompt: string) => runChatTurn(prompt, [], { sessionId: "other" });
  chatStore.updateSessions((chats) => [...chats, { ...chat, id: "other" }]);
  const work = workUntilStopped();
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  const waits = inOther("Pay the rent");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  await runChatTurn("No, the other Ana");
  await Promise.all([work, waits]);
  expect(vi.mocked(streamChatCompletion).mock.calls.map(([messages]) => messages.at(-1)?.content)).toEqual(["Write to Ana", "No, the other Ana", "Pay the rent"]);

  vi.mocked(streamChatCompletion).mockClear();
  const next = workUntilStopped();
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  const stopped = inOther("Pay the tax");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  await runChatTurn("stop");
  await Promise.all([next, stopped]);
  expect(composerDraft.getState().text).toBe("");
  chatStore.setActiveSession("other");
  expect(takeDraft().text).toBe("Pay the tax");
});

it("takes \"OK, cancel it\" for an answer where a card or a chat has asked whether to cancel something", async () => {
  const work = workUntilStopped();
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  const isCancelled = dockedBrowserAgent.requestMandatoryApproval({ tool: "click" }, 'Click element "Cancel table" on Luigi', new AbortController().signal, { isAboutPage: false });
  const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  await runChatTurn("OK, cancel it");
  expect(await isCancelled).toBe(true);
  clock.mockRestore();

  chatStore.updateSessions((chats) => [...chats, { ...chat, id: "other" }]);
  chatStore.appendMessages("other", { id: "q", role: "assistant", content: "Shall I cancel the flight as well?", timestamp: 0 });
  const answer = runChatTurn("Yes, cancel it", [], { sessionId: "other" });
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  expect(saidHere()).not.toContain("Stopped.");
  await runChatTurn("No, the other Ana");
  await Promise.all([work, answer]);
  expect(messagesIn("other").at(-2)?.content).toBe("Yes, cancel it");
});

it("takes a yes for no question that came after it", async () => {
  let answer = (_text: string) => {};
  vi.spyOn(directPlatformRelay, "getActiveDirectPlatform").mockReturnValue(null);
  vi.mocked(streamChatCompletion).mockImplementationOnce(() => new Promise((resolve) => {
    answer = (text) => resolve({ ok: true, text, isAborted: false });
  }));
  const work = runChatTurn("Look for old customers");
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  const thanks = runChatTurn("ok thanks");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  answer("There are 40. Shall I delete them all?");
  await Promise.all([work, thanks]);
  expect(saidHere()).toHaveLength(2);
  expect(takeDraft().text).toBe("ok thanks");
});

it("gives a yes to the question of its own chat, and to a card only once it can have been read", async () => {
  vi.spyOn(directPlatformRelay, "getActiveDirectPlatform").mockReturnValue(null);
  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "Shall I write to Bob?", isAborted: false });
  await runChatTurn("Who is late?");
  const isPaid = dockedBrowserAgent.requestMandatoryApproval({ tool: "click" }, 'Click element "Pay" on Bank', new AbortController().signal, { isAboutPage: false });
  const card = () => dockedBrowserAgent.getState().pendingApproval;
  const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  await runChatTurn("yes");
  expect(card()).not.toBeNull();

  chatStore.updateSessions((chats) => [...chats, { ...chat, id: "quiet" }]);
  clock.mockReturnValue(card()?.shownAt ?? 0);
  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "Fine.", isAborted: false });
  await runChatTurn("yes", [], { sessionId: "quiet" });
  expect(card()).not.toBeNull();
  clock.mockRestore();
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  await runChatTurn("yes", [], { sessionId: "quiet" });
  expect(await isPaid).toBe(true);
  vi.restoreAllMocks();
});
