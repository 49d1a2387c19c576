// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { readsAs } from "../../../tests/world/models/reads-as.ts";
import { askOwner } from "#agent/browser/actions/ask-owner.ts";
import { noElement } from "#agent/browser/actions/guards/step-facts.ts";
import type { StepFacts } from "#agent/browser/actions/guards/step-guards.ts";
import type { ToolStep } from "#agent/browser/actions/tool-step.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pause } from "#common/pause.ts";
import type { AskModel } from "#conversation/intent/classify-task-intent.ts";
import { sitesLeftAlone } from "#conversation/ledger/mission-ledger.ts";
import { isUnread } from "#conversation/reading/unread-messages.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { routeUnifiedChatIntent } from "../routing/intent-router.ts";
import { previousStepsBlock } from "../context/previous-steps.ts";
import { quickModel } from "../routing/ready-model.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { startTurns } from "../start-turns.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { resumeCrashedTask } from "./resume-crashed-task.ts";
import { stopAllActivity } from "./stop-all-activity.ts";
import "#agent/browser/actions/run-action.ts";
import "../take-prompt.ts";

// With the model stream, the router and the quick model mocked, each test decides what they answer
// and when, while the turn code itself runs for real.
vi.mock("#models/clients/stream-chat-completion.ts");
vi.mock("../routing/intent-router.ts");
vi.mock("../routing/ready-model.ts");

/**
 * Tests that need a second chat spread this one and give it another id.
 */
const chat: ChatSession = { id: "here", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
const said = () => messagesIn("here").map(({ content }) => content);
const reply = (text: string) => ({ ok: true, text, isAborted: false });

beforeEach(() => {
  vi.clearAllMocks();
  // Clearing forgets the calls but keeps what a mock answers, so a reader set by one test would go
  // on reading in the next.
  vi.mocked(quickModel).mockReset();
  // No coding program shares the chat unless a test calls routesLater. It is set anew each time
  // because some tests restore all spies.
  vi.spyOn(directPlatformRelay, "getActiveDirectPlatform").mockReturnValue(null);
  chatStore.updateSessions(() => [chat]);
  chatStore.setActiveSession(chat.id);
});

/** The model answers when it is told to, or once its turn is stopped, and the next ones at once. */
async function beginWork(order = "Write to Ana", sessionId = chat.id): Promise<{ work: Promise<string>; answer: (text: string) => void }> {
  // The real function is put here only when the model is called, which is why beginWork waits for
  // that call before it returns.
  let answer = (_text: string) => {};
  // The reset also drops one-time answers that an earlier test has queued and not used up.
  vi.mocked(streamChatCompletion).mockReset()
    .mockImplementationOnce((...[, , , , , signal]) => new Promise((resolve) => {
      // The signal is the sixth argument of the stream. This first call stays open until the test
      // answers it or the signal aborts.
      answer = (text) => resolve(reply(text));
      // The 50 ms make a stopped turn take a moment to wind down, so that the next message meets
      // one that is still ending.
      signal?.addEventListener("abort", () => setTimeout(() => resolve({ ok: false, text: "", isAborted: true }), 50));
    }))
    .mockResolvedValue(reply("Sorry."));
  // Not awaited: the turn has to stay at work while the test sends more messages.
  const work = runChatTurn(order, [], { sessionId });
  await vi.waitFor(() => expect(streamChatCompletion).toHaveBeenCalledOnce());
  return { work, answer: (text) => answer(text) };
}

/** A model that reads a message when it is told to. */
function readsLater(): { say: (answer: string) => void; asked: string[] } {
  // Holds only the questions about a message of his. Others get null at once, or they would hold
  // up the turn.
  const asked: string[] = [];
  let say = (_answer: string) => {};
  const ask: AskModel = ({ userPrompt }) => new Promise((resolve) => {
    // It is also asked what kind of task a prompt is.
    if (!userPrompt.startsWith("At work: ")) return resolve(null);
    asked.push(userPrompt);
    // Only the newest question can be answered: a second one replaces the resolver of the first.
    say = resolve;
  });
  vi.mocked(quickModel).mockReturnValue(ask);
  return { say: (answer) => say(answer), asked };
}

/** A coding program shares the chat: a model has to find out who gets the next message, and does so when it is told to. */
function routesLater(cleanedText: string): () => void {
  vi.mocked(directPlatformRelay.getActiveDirectPlatform).mockReturnValue({ id: "cursor", name: "Cursor IDE", shortName: "Cursor" });
  // The spy still calls through while its return value is being worked out, so this takes the real
  // persona and changes its chatMode alone.
  vi.spyOn(platformPersonaStore, "getPersona").mockReturnValue({ ...platformPersonaStore.getPersona("cursor"), chatMode: "unified_bot" });
  let find = () => {};
  // Only the next routing hangs. The promise runs its function at once, so find is in place before
  // the caller gets it.
  vi.mocked(routeUnifiedChatIntent).mockReturnValueOnce(new Promise((resolve) => { find = () => resolve({ target: "vyra_local", cleanedText, reason: "", confidence: 1 }); }));
  return () => find();
}

// The quick model has no answer set here, so the words themselves have to be enough.
it.each(["Arrête tout", "Остановись", "止まって", "Wait!", "stop"])("ends the work at %j, and asks no model", async (word) => {
  const { work } = await beginWork();
  expect(await runChatTurn(word)).toContain("Stopped immediately.");
  await work;
  // The one call is the one that beginWork made. It is counted after the work has ended, so that a
  // late call would show as well.
  expect(streamChatCompletion).toHaveBeenCalledOnce();
});

// The rent is sent before the correction, yet is answered after it: what corrects the work goes
// ahead of what merely waits.
it("lets what corrects the work take its place, and tells the agent how far it has come", async () => {
  vi.mocked(quickModel).mockReturnValue(readsAs({ "c'est pas la bonne adresse": { interrupts: true } }));
  const { work } = await beginWork();
  const later = runChatTurn("Then pay the rent");
  await Promise.all([runChatTurn("c'est pas la bonne adresse"), work, later]);
  expect(said()).toEqual(["Write to Ana", "Stopped.", "c'est pas la bonne adresse", "Sorry.", "Then pay the rent", "Sorry."]);
  // The second call is the correction's own turn, and its messages have to show that the work
  // before it was stopped.
  expect(JSON.stringify(vi.mocked(streamChatCompletion).mock.calls[1]?.[0])).toContain("Stopped.");
});

// The correction is read without "interrupts", and still takes over the work. The goal becomes
// both texts joined by a line break, and the mode has to stay "plan" for the pair.
it("goes on with the task that he corrects, held to what he said for it, and so does the next message", async () => {
  const order = "Only look for a lamp";
  const correction = "Ach, nimm doch die andere";
  // A sloppy model hears what he wants, and not that the work can't go on.
  vi.mocked(quickModel).mockReturnValue(readsAs({ [correction]: { changesNothing: true }, [`${order}\n${correction}`]: { changesNothing: true } }));
  const { work } = await beginWork(order);
  let held: unknown;
  // The facts are taken inside the model call, because the running turn can be asked for only
  // while it lasts. It first waits until the message has been read, since the mode depends on that
  // reading.
  vi.mocked(streamChatCompletion).mockImplementationOnce(async () => {
    await vi.waitFor(() => expect(isUnread("here")).toBe(false));
    held = [getRunningTurn()?.goal, getRunningTurn()?.task.executionMode, previousStepsBlock()];
    return reply("The other one costs 20.");
  });
  await Promise.all([runChatTurn(correction), work]);
  expect(held).toEqual([`${order}\n${correction}`, "plan", expect.stringContaining("Then the owner cut in with his newest message")]);
});

// The tea is asked about twice. With the lamp at work the answer is "{}", so the lamp is finished;
// with the coffee at work it is "interrupts", and the coffee gives way.
it("lets a correction of what waits wait for that, and then take its place", async () => {
  const asked: string[] = [];
  vi.mocked(quickModel).mockReturnValue(async ({ userPrompt }) => {
    if (!userPrompt.startsWith("At work: ")) return null;
    asked.push(userPrompt);
    return userPrompt.startsWith('At work: "thanks, and then order coffee"\nHis message: "no, make it tea"') ? '{"interrupts":true}' : "{}";
  });
  const { work, answer } = await beginWork("Order a lamp");
  const coffee = runChatTurn("thanks, and then order coffee");
  // The coffee has to be in line before the tea is sent, or the question about the tea would have
  // nothing to name after "Waits".
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  const tea = runChatTurn("no, make it tea");
  await vi.waitFor(() => expect(asked).toContain('At work: "Order a lamp"\nWaits: "thanks, and then order coffee"\nHis message: "no, make it tea"'));
  answer("It is ordered.");
  await Promise.all([work, coffee, tea]);
  expect(said()).toEqual(["Order a lamp", "It is ordered.", "thanks, and then order coffee", "Stopped.", "no, make it tea", "Sorry."]);
});

// Each message is taken back by the one after it, so only the last may be answered. The cases
// differ in what keeps the first from starting: nothing, a router that hasn't answered, or work in
// another chat.
it.each<[string, string[]]>([
  ["in the same moment", ["No, to Bob"]],
  ["in the same moment", ["No, to Bob", "don't send it yet"]],
  ["while nobody knows who the first is for", ["Stop! That is the wrong Ana"]],
  ["while all wait for another chat", ["Stop! That is the wrong Ana"]],
  ["while all wait for another chat", ["No, to Bob", "don't send it yet"]],
])("does nothing of what he takes back before it has begun, %s: %j", async (when, corrections) => {
  vi.mocked(quickModel).mockReturnValue(async ({ userPrompt }) => {
    // Questions that quote "No, to Bob" take 200 ms and the others 20, so the readings don't come
    // back in step with the messages.
    await pause(userPrompt.includes("No, to Bob\"") ? 200 : 20);
    // Only the two plain corrections are read as interrupting, and only with something at work.
    // "Stop! That is the wrong Ana" gets "{}", so its first word has to do the stopping.
    return /^At work: "[^]*His message: "(?:No, to Bob|don't send it yet)"/.test(userPrompt) ? '{"interrupts":true}' : "{}";
  });
  const runStep = vi.spyOn(dockedBrowserAgent, "runStep");
  chatStore.updateSessions((chats) => [...chats, { ...chat, id: "other" }]);
  // Work in the other chat takes the turn, so that all messages of this one have to wait. The
  // other cases begin with nothing at work.
  const { work, answer } = when.includes("another chat") ? await beginWork("Pay the rent", "other") : { work: "", answer: () => {} };
  const last = corrections.at(-1) ?? "";
  // Set after beginWork, which resets this mock. Any turn but that of the last correction is
  // answered with a step, so one that wrongly goes on would leave a finished step behind.
  vi.mocked(streamChatCompletion).mockImplementation(async ([...messages]) =>
    reply(JSON.stringify(messages.at(-1)).includes(last) ? "Sorry." : '<vyra_action>{"tool":"update_state_md","content":"Written"}</vyra_action>'));
  let find = () => {};
  if (when.includes("who the first is for")) {
    find = routesLater("Write to Ana");
    // The first message uses up the routing that hangs; this one-time answer is for the
    // correction, which is routed at once with its own text.
    vi.mocked(routeUnifiedChatIntent).mockImplementationOnce(async ({ text }) => ({ target: "vyra_local", cleanedText: text, reason: "", confidence: 1 }));
  }
  // All are sent without waiting in between, so the later ones arrive before the first has got
  // anywhere.
  const sent = ["Write to Ana", ...corrections].map((text) => runChatTurn(text));
  await pause(100);
  find();
  answer("It is paid.");
  await Promise.all([work, ...sent]);
  // With two corrections this reads: "Write to Ana", "Stopped.", "No, to Bob", "Stopped.", "don't
  // send it yet", "Sorry."
  expect(said()).toEqual(["Write to Ana", ...corrections.flatMap((text) => ["Stopped.", text]), "Sorry."]);
  // A step may have been asked for, as long as none came out as "done".
  expect((await Promise.all(runStep.mock.results.map(({ value }) => value as Promise<object>))).filter((result) => "outcome" in result && result.outcome === "done")).toEqual([]);
  vi.restoreAllMocks();
});

// The number counts the cards shown in all, the first included. Where the answer ends in a
// question of its own, a later yes could be meant for that, so the step needs a second card.
it.each([
  ["That is Ana Hale.", 1],
  // His yes may be for this.
  ["That is Ana Hale. Shall I show her bills?", 2],
])("answers what he asks about a card, and then asks for the same step anew only where his yes may mean something else: %s", async (answerToHim, cards) => {
  vi.mocked(quickModel).mockReturnValue(readsAs({}));
  const facts = { ownersWords: "", currentUrl: "https://crm.test/", element: { ...noElement, button: "Delete client" } } as Partial<StepFacts> as StepFacts;
  const shown = vi.spyOn(dockedBrowserAgent, "requestMandatoryApproval");
  // Each step goes straight to the real approval card and touches no page. A yes gives "done", a
  // no "denied", and a card that is broken off "stopped". A step without a signal counts as broken
  // off from the start.
  vi.spyOn(dockedBrowserAgent, "runStep").mockImplementation(async (action, { signal = AbortSignal.abort(), task } = {}) => {
    const step = { agent: dockedBrowserAgent, action, task, signal } as ToolStep;
    const isDone = await askOwner(step, facts, { text: 'Click element "Delete client" on Clients', reason: "" }).catch(() => null);
    return isDone === null ? { outcome: "stopped", text: "" } : { outcome: isDone ? "done" : "denied", text: "" };
  });
  const { work, answer } = await beginWork("Tidy up my clients");
  const deletion = '<vyra_action>{"tool":"click","target":"Delete client"}</vyra_action>';
  answer(deletion);
  await vi.waitFor(() => expect(dockedBrowserAgent.pendingApproval).not.toBeNull());
  const told: string[] = [];
  const leftUndone = () => messagesIn("here").find(({ content }) => content === "Stopped.")?.leftUndone;
  // Queues two model answers: one to his question, and then the same deletion again for when he
  // says to do it. Each call notes what the model was told of earlier steps.
  for (const text of [answerToHim, deletion]) {
    vi.mocked(streamChatCompletion).mockImplementationOnce(async () => {
      told.push(previousStepsBlock());
      if (text === answerToHim) expect(leftUndone()).toBeUndefined();
      return reply(text);
    });
  }
  await Promise.all([runChatTurn("who is that even"), work]);
  // Where one card is enough, the answer ends with a reminder of the step, so that his next yes
  // can only mean that.
  expect(messagesIn("here").at(-1)?.content).toBe([answerToHim, ...(cards === 1 ? ["This still waits for your “yes”: Press “Delete client”"] : [])].join("\n\n"));

  // The stopped message keeps the step that was left undone. It has none while the question is
  // being answered, gets it afterwards, and loses it once the step is done.
  expect(leftUndone()).toBe("Press “Delete client”");

  const last = runChatTurn("ok, fine, do it");
  await vi.waitFor(() => expect(messagesIn("here").at(-1)?.executedActions).toHaveLength(1));
  await vi.waitFor(() => expect(shown).toHaveBeenCalledTimes(cards));
  // Only the second case has a new card to approve. In the first, none is pending and his words
  // alone have to carry the step.
  dockedBrowserAgent.pendingApproval?.resolve(true);
  await last;
  expect(messagesIn("here").at(-1)?.executedActions).toEqual(['click "Delete client"']);
  expect(leftUndone()).toBeUndefined();
  // Both calls have to learn that the click was not done, or the model could take it for finished.
  const left = expect.stringContaining('click "Delete client" (not done: it waited for the owner\'s yes)');
  expect(told).toEqual([left, left]);
  vi.restoreAllMocks();
});

// Neither the reader nor the router has answered when "Stopped." is expected, so the stop can rest
// on the words alone.
it("hears a stop with a reason at once, though the model that reads it doesn't answer, and nobody knows yet who it is for", async () => {
  const { work } = await beginWork();
  const later = runChatTurn("Then pay the rent");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  const { say } = readsLater();
  const find = routesLater("Stop! That is the wrong Ana");
  const correction = runChatTurn("Stop! That is the wrong Ana");
  await vi.waitFor(() => expect(said()[1]).toBe("Stopped."), { timeout: 1000 });
  find();
  // Now only the router has answered. The correction and then the rent have to go through with the
  // reader still silent.
  await vi.waitFor(() => expect(said()).toEqual(["Write to Ana", "Stopped.", "Stop! That is the wrong Ana", "Sorry.", "Then pay the rent", "Sorry."]), { timeout: 2500 });
  // Answers the open question at last, so that nothing of this test is left waiting.
  say("{}");
  await Promise.all([work, correction, later]);
  vi.restoreAllMocks();
});

it.each(["Moment", "Genug!"])("ends only this chat's work at %j", async (word) => {
  // Starts the followers at once and hands their stop function to the end of the test.
  onTestFinished(startTurns());
  chatStore.updateSessions((chats) => [...chats, { ...chat, id: "other" }]);
  const { work } = await beginWork();
  const other = runChatTurn("Pay the rent", [], { sessionId: "other" });
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  // A coding program's progress belongs to no single chat, so a stop meant for this chat has to
  // leave it as it is.
  const program = { platformId: "cursor", shortName: "Cursor", focus: "Mends the cart" };
  turnState.patch({ platformProgress: program });
  await runChatTurn(word);
  await Promise.all([work, other]);
  expect([said()[1], messagesIn("other").at(-1)?.content, turnState.getState().platformProgress]).toEqual(["Stopped.", "Sorry.", program]);
  turnState.patch({ platformProgress: null });

  // Another window replies here, while this one works elsewhere.
  chatStore.appendMessages("other", { id: "reply", role: "assistant", content: "One mo", timestamp: 0, isStreaming: true });
  const stops: unknown[] = [];
  onTestFinished(onBroadcast("daravor_stop", (stop) => stops.push(stop)));
  const here = await beginWork();
  await runChatTurn(word, [], { sessionId: "other" });
  // The stop is sent to the other windows with the chat's id and marked as being for that chat
  // only, so the work here goes on to its answer.
  await vi.waitFor(() => expect(stops).toMatchObject([{ sessionId: "other", isForChatOnly: true }]));
  here.answer("It is written.");
  expect(await here.work).toBe("It is written.");
});

// The broadcasts play the other window: the first says that a message is unread, the second, with
// the same id, that it has been read.
it("does no step while another window reads what he says to it, and then goes on", async () => {
  onTestFinished(startTurns());
  const { work, answer } = await beginWork();
  const message = { from: "other window", id: "m", sessionId: "here" };
  sendBroadcast("daravor_unread_message", { ...message, isRead: false });
  await vi.waitFor(() => expect(isUnread("here")).toBe(true));
  const runStep = vi.spyOn(dockedBrowserAgent, "runStep");
  answer('<vyra_action>{"tool":"update_state_md","content":"Write to Ana"}</vyra_action>');
  await vi.waitFor(() => expect(runStep).toHaveBeenCalledOnce());
  const step = runStep.mock.results[0]?.value as Promise<unknown>;
  // The pause resolves to undefined and a finished step to an object, so undefined means that the
  // step was still held after 300 ms.
  expect(await Promise.race([step, pause(300)])).toBeUndefined();
  sendBroadcast("daravor_unread_message", { ...message, isRead: true });
  expect(await step).toMatchObject({ outcome: "done" });
  await work;
  vi.restoreAllMocks();
});

// Both ways back into the task have to keep the limit in his first words, "Nur schauen!", which is
// read as changing nothing and so gives the mode "plan". The page comes from the saved recovery.
it.each(["the button", "continue"])("holds a task that a reload has cut off to all that was said for it, with %s", async (way) => {
  const originalPrompt = "Look at the invoices. Nur schauen!";
  vi.mocked(quickModel).mockReturnValue(readsAs({ [originalPrompt]: { changesNothing: true } }));
  chatStore.appendMessages("here",
    { id: "prompt", role: "user", content: originalPrompt, ownersWords: originalPrompt, timestamp: 0 },
    { id: "reply", role: "assistant", content: "", timestamp: 0, isStopped: true });
  let held: unknown;
  vi.mocked(streamChatCompletion).mockReset().mockImplementation(async () => {
    await vi.waitFor(() => expect(isUnread("here")).toBe(false));
    held = [getRunningTurn()?.task.executionMode, getRunningTurn()?.page];
    return reply("Three are open.");
  });
  turnState.patch({ crashRecovery: { sessionId: "here", completedSteps: 1, originalPrompt, ownersWords: originalPrompt, hasTyped: true, page: "https://books.test/" } });
  if (way === "continue") await runChatTurn("continue");
  else resumeCrashedTask();
  // The button's way returns nothing to wait for, so the test watches for the answer itself.
  await vi.waitFor(() => expect(said().at(-1)).toBe("Three are open."));
  expect(held).toEqual(["plan", "https://books.test/"]);
});

// The reader is set before the work begins, so the first prompt itself is still being read when
// its message is stopped or its chat deleted. The answer that comes afterwards must leave no site
// noted for the chat.
it.each(["a stopped message", "a deleted chat"])("lets nothing of %s hold for later", async (what) => {
  const { say, asked } = readsLater();
  const { work } = await beginWork("Wer schuldet uns Geld? Lass Jobber weg");
  expect(asked).toHaveLength(1);
  if (what === "a deleted chat") chatStore.updateSessions(() => []);
  else stopAllActivity();
  say('{"leavesOut":["Jobber"]}');
  await vi.waitFor(() => expect(isUnread("here")).toBe(false));
  expect(sitesLeftAlone("here")).toEqual([]);
  // The model's first call ends only by an answer or an abort, so a turn whose chat was deleted
  // could otherwise keep the test waiting.
  stopAllActivity();
  await work;
});

// Both messages carry a label, and only hasTyped tells them apart. The first one's words come from
// a button, so no model is asked about them.
it("reads what he has typed under a label, and nothing that only a button says", async () => {
  const { asked, say } = readsLater();
  vi.mocked(streamChatCompletion).mockReset().mockResolvedValue(reply("Fine."));
  await runChatTurn("Approve it", [], { compactDisplayLabel: "Approved" });
  await runChatTurn("Look at @cart", [], { compactDisplayLabel: "Look at @cart", hasTyped: true });
  say("{}");
  expect(asked).toEqual(['At work: nothing\nHis message: "Look at @cart"']);
  // The order is prompt, reply, prompt, reply: only the second prompt carries the mark.
  expect(messagesIn("here").map(({ hasTyped }) => hasTyped)).toEqual([undefined, undefined, true, undefined]);
});

// The question was asked with the mail at work, but its answer arrives when the rent has already
// begun. What it says was meant for the mail, so it may not end the rent.
it("doesn't end what has begun before the answer came", async () => {
  const first = await beginWork();
  const next = runChatTurn("Pay the rent");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(1));
  const { say } = readsLater();
  const correction = runChatTurn("No, the other Ana");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(2));
  const stopped = vi.spyOn(dockedBrowserAgent, "forceAbortActiveAction");
  vi.mocked(streamChatCompletion).mockImplementationOnce(async () => {
    // Answering from inside the rent's model call makes sure that the rent is the work under way
    // at that moment.
    say('{"interrupts":true}');
    await vi.waitFor(() => expect(isUnread("here")).toBe(false));
    return reply("It is paid.");
  });
  first.answer("The mail is written.");
  await Promise.all([first.work, next, correction]);
  expect(stopped).not.toHaveBeenCalled();
  expect(said()).toEqual(["Write to Ana", "The mail is written.", "Pay the rent", "It is paid.", "No, the other Ana", "Sorry."]);
});

// The reader says that the message interrupts, but the router hasn't yet told who it is for. Until
// both are known the step may neither run nor be dropped.
it("holds the step at work until he who corrects it has found his way, and then doesn't do it", async () => {
  const { work, answer } = await beginWork();
  const { say, asked } = readsLater();
  const find = routesLater("nicht Ana");
  const correction = runChatTurn("nicht Ana");
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  const runStep = vi.spyOn(dockedBrowserAgent, "runStep");
  answer('<vyra_action>{"tool":"save_memory","content":"Write to Ana"}</vyra_action>');
  say('{"interrupts":true}');
  await vi.waitFor(() => expect(runStep).toHaveBeenCalledOnce());
  const step = runStep.mock.results[0]?.value as Promise<unknown>;
  expect(await Promise.race([step, pause(300)])).toBeUndefined();
  // Once the message turns out to be for this agent, the held step ends as "stopped" and the
  // correction gets its answer.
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

  // The card hangs on the signal of the running turn, so it would go with that turn. Without one,
  // the signal given has already ended.
  const isSent = dockedBrowserAgent.requestMandatoryApproval({ tool: "send_email" }, "Send a mail", getRunningTurn()?.signal ?? AbortSignal.abort(), { isAboutPage: false });
  // While a card is open, a request for a moment ends nothing: it waits in line behind the thanks,
  // which makes two.
  const moment = runChatTurn("Einen Moment bitte");
  await vi.waitFor(() => expect(turnState.getState().waitingPrompts).toHaveLength(2));
  // The clock is put five seconds ahead for the yes alone, so that it counts as coming well after
  // the card.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  // The yes goes to the card and starts no turn, so there is no answer text.
  expect(await runChatTurn("yes")).toBe("");
  vi.mocked(Date.now).mockRestore();
  expect(await isSent).toBe(true);
  // Still the one question about the thanks: neither the request for a moment nor the yes was
  // given to the model.
  expect([asked.length, isUnread("here")]).toEqual([1, false]);
  answer("It is sent.");
  await Promise.all([work, thanks, moment]);
  expect(said()[1]).toBe("It is sent.");
});

// The question to the reader also names the step that waits for his yes. As it interrupts, the
// card closes with false and the mail isn't sent.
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

// This window has no turn of its own here. What is at work is taken from the chat: the prompt
// before the message that is still streaming.
it("ends the reply of another window that he corrects, and then has its turn", async () => {
  const { say, asked } = readsLater();
  vi.mocked(streamChatCompletion).mockReset().mockResolvedValue(reply("Sorry."));
  chatStore.appendMessages("here",
    { id: "prompt", role: "user", content: "Write to Ana", timestamp: 0 },
    { id: "reply", role: "assistant", content: "One mo", timestamp: 0, isStreaming: true });
  // Plays the other window, which hears the stop and closes its reply. The correction can then
  // take its turn here.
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
