// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { readsAs } from "../../../tests/world/models/reads-as.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pause } from "#common/pause.ts";
import type { AskModel } from "#conversation/intent/classify-task-intent.ts";
import { isUnread } from "#conversation/reading/read-message.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { routeUnifiedChatIntent } from "../routing/intent-router.ts";
import { quickModel } from "../routing/ready-model.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { stopAllActivity } from "./stop-all-activity.ts";
import "#agent/browser/actions/run-action.ts";
import "../take-prompt.ts";

vi.mock("#models/clients/stream-chat-completion.ts");
vi.mock("../routing/intent-router.ts");
vi.mock("../routing/ready-model.ts");

const chat: ChatSession = { id: "here", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
const said = () => messagesIn("here").map(({ content }) => content);
const reply = (text: string) => ({ ok: true, text, isAborted: false });

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(quickModel).mockReset();
  vi.spyOn(directPlatformRelay, "getActiveDirectPlatform").mockReturnValue(null);
  chatStore.updateSessions(() => [chat]);
  chatStore.setActiveSession(chat.id);
});

/** The model answers when it is told to, or once its turn is stopped, and the next ones at once. */
async function beginWork(order = "Write to Ana"): Promise<{ work: Promise<string>; answer: (text: string) => void }> {
  let answer = (_text: string) => {};
  vi.mocked(streamChatCompletion).mockReset()
    .mockImplementationOnce((...[, , , , , signal]) => new Promise((resolve) => {
      answer = (text) => resolve(reply(text));
      signal?.addEventListener("abort", () => setTimeout(() => resolve({ ok: false, text: "", isAborted: true }), 50));
    }))
    .mockResolvedValue(reply("Sorry."));
  const work = runChatTurn(order);
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  return { work, answer: (text) => answer(text) };
}

/** A model that reads a message when it is told to. */
function readsLater(): { say: (answer: string) => void; asked: string[] } {
  const asked: string[] = [];
  let say = (_answer: string) => {};
  const ask: AskModel = ({ userPrompt }) => new Promise((resolve) => {
    // It is also asked what kind of task a prompt is.
    if (!userPrompt.startsWith("At work: ")) return resolve(null);
    asked.push(userPrompt);
    say = resolve;
  });
  vi.mocked(quickModel).mockReturnValue(ask);
  return { say: (answer) => say(answer), asked };
}

it.each(["Arrête tout", "Остановись", "止まって", "Wait!", "stop"])("ends the work at %j, and asks no model", async (word) => {
  const { work } = await beginWork();
  expect(await runChatTurn(word)).toContain("Stopped immediately.");
  await work;
  expect(streamChatCompletion).toHaveBeenCalledOnce();
});

it("lets what corrects the work take its place, and tells the agent how far it has come", async () => {
  vi.mocked(quickModel).mockReturnValue(readsAs({ "c'est pas la bonne adresse": { interrupts: true } }));
  const { work } = await beginWork();
  const later = runChatTurn("Then pay the rent");
  await Promise.all([runChatTurn("c'est pas la bonne adresse"), work, later]);
  expect(said()).toEqual(["Write to Ana", "Stopped.", "c'est pas la bonne adresse", "Sorry.", "Then pay the rent", "Sorry."]);
  expect(JSON.stringify(vi.mocked(streamChatCompletion).mock.calls[1]?.[0])).toContain("Stopped.");
});

it("hears a stop with a reason without any model", async () => {
  const { work } = await beginWork();
  expect(await runChatTurn("Stop! That is the wrong Ana")).toBe("Sorry.");
  await work;
  expect(said()).toEqual(["Write to Ana", "Stopped.", "Stop! That is the wrong Ana", "Sorry."]);
});

it("doesn't end what has begun before the answer came", async () => {
  const first = await beginWork();
  const next = runChatTurn("Pay the rent");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  const { say } = readsLater();
  const correction = runChatTurn("No, the other Ana");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(2));
  const stopped = vi.spyOn(dockedBrowserAgent, "forceAbortActiveAction");
  vi.mocked(streamChatCompletion).mockImplementationOnce(async () => {
    say('{"interrupts":true}');
    await vi.waitFor(() => expect(isUnread("here")).toBe(false));
    return reply("It is paid.");
  });
  first.answer("The mail is written.");
  await Promise.all([first.work, next, correction]);
  expect(stopped).not.toHaveBeenCalled();
  expect(said()).toEqual(["Write to Ana", "The mail is written.", "Pay the rent", "It is paid.", "No, the other Ana", "Sorry."]);
});

it("holds the step at work until he who corrects it has found his way, and then doesn't do it", async () => {
  vi.mocked(directPlatformRelay.getActiveDirectPlatform).mockReturnValue({ id: "cursor", name: "Cursor IDE", shortName: "Cursor" });
  vi.spyOn(platformPersonaStore, "getPersona").mockReturnValue({ ...platformPersonaStore.getPersona("cursor"), chatMode: "unified_bot" });
  const route = (cleanedText: string) => ({ target: "vyra_local", cleanedText, reason: "", confidence: 1 }) as const;
  vi.mocked(routeUnifiedChatIntent).mockResolvedValueOnce(route("Write to Ana"));
  const { work, answer } = await beginWork();
  const { say, asked } = readsLater();
  let find = () => {};
  vi.mocked(routeUnifiedChatIntent).mockReturnValueOnce(new Promise((resolve) => { find = () => resolve(route("nicht Ana")); }));
  const correction = runChatTurn("nicht Ana");
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  const runStep = vi.spyOn(dockedBrowserAgent, "runStep");
  answer('<vyra_action>{"tool":"save_memory","content":"Write to Ana"}</vyra_action>');
  say('{"interrupts":true}');
  await vi.waitFor(() => expect(runStep).toHaveBeenCalledOnce());
  const step = runStep.mock.results[0]?.value as Promise<unknown>;
  expect(await Promise.race([step, pause(300)])).toBeUndefined();
  find();
  await Promise.all([correction, work]);
  expect(await step).toMatchObject({ outcome: "stopped" });
  expect(said().at(-1)).toBe("Sorry.");
  vi.restoreAllMocks();
});

it("goes on when he thanks, and reads neither his yes to a card nor that he needs a moment for it", async () => {
  const { work, answer } = await beginWork();
  const { say, asked } = readsLater();
  const thanks = runChatTurn("Danke, sieht gut aus");
  await vi.waitFor(() => expect(asked).toEqual(['At work: "Write to Ana"\nHis message: "Danke, sieht gut aus"']));
  say("{}");
  await vi.waitFor(() => expect(isUnread("here")).toBe(false));

  const isSent = dockedBrowserAgent.requestMandatoryApproval({ tool: "send_email" }, "Send a mail", getRunningTurn()?.signal ?? AbortSignal.abort(), { isAboutPage: false });
  const moment = runChatTurn("Einen Moment bitte");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(2));
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  expect(await runChatTurn("yes")).toBe("");
  vi.mocked(Date.now).mockRestore();
  expect(await isSent).toBe(true);
  expect([asked.length, isUnread("here")]).toEqual([1, false]);
  answer("It is sent.");
  await Promise.all([work, thanks, moment]);
  expect(said()[1]).toBe("It is sent.");
});

it("takes a question about the step that waits for him for one that comes first", async () => {
  const { work } = await beginWork();
  const { say, asked } = readsLater();
  const isSent = dockedBrowserAgent.requestMandatoryApproval({ tool: "send_email" }, "Send a mail", getRunningTurn()?.signal ?? AbortSignal.abort(), { isAboutPage: false });
  const question = runChatTurn("who is that even");
  await vi.waitFor(() => expect(asked).toEqual(['At work: "Write to Ana"\nWaits for his yes: "Send a mail"\nHis message: "who is that even"']));
  say('{"interrupts":true}');
  await Promise.all([question, work]);
  expect(await isSent).toBe(false);
});

it("ends the reply of another window that he corrects, and then has its turn", async () => {
  const { say, asked } = readsLater();
  vi.mocked(streamChatCompletion).mockReset().mockResolvedValue(reply("Sorry."));
  chatStore.appendMessages("here",
    { id: "prompt", role: "user", content: "Write to Ana", timestamp: 0 },
    { id: "reply", role: "assistant", content: "One mo", timestamp: 0, isStreaming: true });
  onTestFinished(onBroadcast("daravor_stop", ({ sessionId }) => {
    if (sessionId === "here") chatStore.patchMessage("here", "reply", { content: "Stopped.", isStreaming: undefined });
  }));
  const correction = runChatTurn("die andere Ana");
  await vi.waitFor(() => expect(asked).toEqual(['At work: "Write to Ana"\nHis message: "die andere Ana"']));
  say('{"interrupts":true}');
  await correction;
  expect(said()).toEqual(["Write to Ana", "Stopped.", "die andere Ana", "Sorry."]);
  stopAllActivity();
});
