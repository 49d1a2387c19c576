// @vitest-environment happy-dom
import { beforeEach, describe, expect, it } from "vitest";
import { callOffSites } from "#conversation/ledger/mission-lifecycle.ts";
import { setTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { getTurnSessionId, setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { createBotManager } from "./bot-manager.ts";
import type { BotManager } from "./bot-manager-types.ts";
import { botMemoryBlock } from "./bot-memory-block.ts";

let manager: BotManager;
// Storage and manager are new for each test, but the chat store, the pinned prompt, the task at
// work and the in-flight task live in their modules. Tests that set those have to put them back
// themselves.
beforeEach(() => {
  localStorage.clear();
  manager = createBotManager();
});

const statuses = () => manager.getActiveTaskArtifact()?.checklist.map(({ status }) => status).join(" ");
/**
 * Empty text when the active bot has an empty checklist, and undefined when it has none or no bot
 * is active.
 */
const botStatuses = () => manager.getActiveBot()?.autonomousChecklist?.map(({ status }) => status).join(" ");

// Without a checklist of its own, a task gets three steps, the first in progress. Opening a page
// settles the first one, unless the result says it was blocked; saving or clicking before that
// settles nothing. In the fourth row three calls settle two steps. finish_task settles whatever is
// left.
describe("the steps that tools settle", () => {
  it.each([
    ["Get the Stripe invoices", [["navigate", "Opened stripe.com"]], "done in_progress pending"],
    ["Get the Stripe invoices", [["navigate", "⛔ Blocked by the owner"]], "in_progress pending pending"],
    ["Get the Stripe invoices", [["save_memory", ""], ["click", ""]], "in_progress pending pending"],
    ["Get the Stripe invoices", [["navigate", ""], ["switch_tab", ""], ["save_memory", ""]], "done done in_progress"],
    ["Save the messenger chat", [["navigate", ""], ["save_memory", ""]], "done in_progress pending"],
    ["Get the Stripe invoices", [["finish_task", ""]], "done done done"],
  ])("%s, then %j: %s", async (prompt, steps, expected) => {
    await manager.startOrRefineActiveTask(prompt);
    for (const [tool = "", result] of steps) await manager.recordActiveTaskToolStep(tool, result);
    // The same text is expected twice, since the active bot has to show the same progress as the
    // task.
    expect([statuses(), botStatuses()]).toEqual([expected, expected]);
  });
});

// The taught checklist is looked up after the task was started and cleared, the two moments at
// which a task's own steps could have overwritten it.
it("leaves a bot the checklist that it was taught, whatever task it has in hand", async () => {
  await manager.programBotAutonomy("active", { checklist: [{ step: "Read the inbox" }, { step: "Sort it" }], hasReadOutside: true });
  await manager.startOrRefineActiveTask("Get the Stripe invoices");
  await manager.clearActiveTask();
  const bot = manager.resolveTargetBot("active");
  expect(botMemoryBlock(bot)).toContain("1. Read the inbox\n2. Sort it");
  expect(bot.hasReadOutside).toBe(true);
});

it("tells what goes on with a task from what is another matter", async () => {
  // Asked before there is a task: "continue" counts as a follow-up even then.
  expect(manager.isFollowUpOrMidTaskMessage("continue")).toBe(true);
  await manager.startOrRefineActiveTask("Get the Stripe invoices");
  // 140 characters of filler. In a message that long, "continue" at the end isn't enough by
  // itself, but naming Stripe, which the task is about, is.
  const long = "please ".repeat(20);
  // "resume" occurs twice on purpose: as a request to go on it counts, as the document to be
  // written for Ana it doesn't.
  const answers = ["stop", "also grab March", `${long}continue`, `${long}continue with Stripe`, "What's the weather?", "ok, resume", "Write a short resume for Ana"];
  expect(answers.map((text) => manager.isFollowUpOrMidTaskMessage(text))).toEqual([false, true, false, true, false, true, false]);
});

// The same words go either way, depending on what they are tied to. "go on with the invoices"
// names the task's matter, "Continue with the newsletter" names another. Words that are quoted,
// name a button or are meant for Ana don't resume anything.
it.each([
  ["I paid it, please continue", true],
  ["go on with the invoices", true],
  ["Continue with the newsletter", false],
  ["Go ahead and order pizza", false],
  ["Keep going until it's done", true],
  ["Also check my mail", false],
  ["What happened?", true],
  ["What happened with the invoices?", true],
  ["What happened in Rome yesterday?", false],
  ["Write to Ana that we proceed", false],
  ["The payment failed, ask Ana to try again", false],
  ["Where is the Continue button?", false],
  ['Put "keep going" on the poster', false],
])("a paused task is taken up by what is meant for it alone: %j", async (text, expected) => {
  await manager.startOrRefineActiveTask("Get the Stripe invoices");
  // "Stopped by user" is a pause without a question, so there is no answer for the text to match.
  await manager.pauseActiveTaskForUser("Stopped by user");
  expect(manager.concernsActiveTask(text)).toBe(expected);
});

it("keeps the owner's later wishes and answers with the task, until he asks for something else", async () => {
  // The given title and step replace the ones that would be derived from the prompt.
  await manager.startOrRefineActiveTask("Get the Stripe invoices", { title: "Invoices", checklist: [{ step: "Sign in" }] });
  await manager.startOrRefineActiveTask("also grab March");
  // A bare "continue" adds nothing to the goal, which is why it is absent from the refinements
  // below.
  await manager.startOrRefineActiveTask("continue");
  await manager.pauseActiveTaskForUser("Which code did Stripe send?");
  chatStore.setActiveSession("another chat");
  // The question was asked in the first chat, so a code typed into another one isn't its answer.
  expect(manager.concernsActiveTask("482913")).toBe(false);
  chatStore.setActiveSession("");
  // The bare number is taken as the answer to the open question: the task becomes active again,
  // and the number is kept with the refinements.
  const answered = await manager.startOrRefineActiveTask("482913");
  expect(answered).toMatchObject({ title: "Invoices", status: "active", refinements: ["also grab March", "482913"] });
  // The method is passed to map by itself, so it has to work without the manager as its this. Once
  // the question is answered, asking about the code again no longer belongs to the task.
  expect(["482913", "Which code?"].map(manager.concernsActiveTask)).toEqual([true, false]);
  await manager.pauseActiveTaskForUser("Stopped by user");
  // After a stop, an unrelated wish starts a new task, and the refinements of the old one don't
  // carry over.
  expect(await manager.startOrRefineActiveTask("Find a dentist")).toMatchObject({ originalPrompt: "Find a dentist", refinements: [] });
});

// An answer may be the value asked for, a complaint that takes up the question's words, or a
// question back about it. "What is the time?" is a question too, but shares no matter with the one
// that was asked.
it.each([
  ["Which code did Stripe send?", "482913", true],
  ["Which code did Stripe send?", "I never got a code, send a new one", true],
  ["Which code did Stripe send?", "What code do you mean?", true],
  ["Which code did Stripe send?", "What is the time?", false],
  ["Which code did Stripe send?", "Open example.com instead", false],
  ["Shall I write to Ana or to Bob?", "Send it to Bob", true],
  ["Shall I write to Ana or to Bob?", "Find a dentist in Austin", false],
])("after %j, %j goes on with the task: %s", async (question, text, expected) => {
  await manager.startOrRefineActiveTask("Get the Stripe invoices");
  await manager.pauseActiveTaskForUser(question);
  expect(manager.concernsActiveTask(text)).toBe(expected);
});

it("goes on with the task in a turn that ticks its steps, whatever the owner has said to that", async () => {
  // Pins the text as the owner's latest message of this turn, without passing it to the task.
  const say = (text: string) => setPinnedPrompt(getTurnSessionId(), text, { isOwners: true });
  say("Order 20 boxes of oolong");
  await manager.startOrRefineActiveTask("Order 20 boxes of oolong", { checklist: [{ step: "Fill the cart" }, { step: "Pay" }] });
  say("30 boxes, not 20");
  // The owner's correction hasn't reached the task yet, so this call must not finish it: the steps
  // stay as they were.
  await manager.completeActiveTask("It has 30 boxes.");
  expect(statuses()).toBe("in_progress pending");
  // Ticking a step shows that the turn works on this task. The pinned correction is then kept as a
  // refinement, and the completion after it goes through.
  await manager.updateActiveTaskChecklist([], "step_1", "done");
  expect(manager.getActiveTaskArtifact()).toMatchObject({ refinements: ["30 boxes, not 20"], checklist: [{ status: "done" }, { status: "in_progress" }] });
  await manager.completeActiveTask("Ordered.");
  expect(statuses()).toBe("done done");
  // The pinned prompt outlives the test and would count as the owner's words in the next one.
  say("");
});

it("prints the open task with its newest steps", async () => {
  expect(manager.formatActiveTaskMarkdown()).toBe("");
  // The empty second step shows the fallbacks: it is named "Step 2" and gets a general
  // verification.
  await manager.startOrRefineActiveTask("Get the Stripe invoices", { checklist: [{ step: "Sign in", verification: "Name shows" }, {}] });
  await manager.startOrRefineActiveTask("also grab March");
  // More clicks than the log holds: it counts 20 entries, and the printed part starts at element
  // 18. The three spaces are there to be squeezed into one.
  for (let step = 1; step <= 25; step++) await manager.recordActiveTaskToolStep("click", `element   ${step}`);
  // The times differ from run to run, so they are replaced before comparing.
  const lines = manager.formatActiveTaskMarkdown().replace(/\[\d\d:\d\d:\d\d\]/g, "[time]").split("\n");
  expect(lines.slice(0, 14)).toEqual([
    "",
    "=== 📋 ACTIVE_TASK.md (PINNED AUTONOMOUS TASK ARTIFACT — 0/2 STEPS DONE) ===",
    "TASK TITLE: Get the Stripe invoices [Domain Scope: stripe]",
    'ORIGINAL USER GOAL: "Get the Stripe invoices"',
    "MID-TASK USER REFINEMENTS / CLARIFICATIONS:",
    '  1. "also grab March"',
    "CHECKLIST:",
    "  [>] step_1: Sign in (Verify: Name shows)",
    "  [ ] step_2: Step 2 (Verify: Verify DOM/URL updated as expected)",
    '🎯 CURRENT ACTIVE STEP: step_1 — "Sign in"',
    "RECENT VERIFIED STEP LOG (20 entries):",
    "  • [time] (click) element 18",
    "  • [time] (click) element 19",
    "  • [time] (click) element 20",
  ]);
  // Eleven lines come before the log entries, elements 18 to 25 take eight, and one line follows.
  expect(lines).toHaveLength(20);
  // Calling off a site takes it out of the printed scope, while the title keeps its name.
  callOffSites(getTurnSessionId(), ["stripe"]);
  expect(manager.formatActiveTaskMarkdown()).toContain("Get the Stripe invoices [Domain Scope: ]");
});

it("ends with the task what was kept to resume it, and can be taken up again or cleared", async () => {
  const running = { sessionId: getTurnSessionId(), completedSteps: 1, originalPrompt: "Get the Stripe invoices" };
  inflightTask.update(() => running);
  // Works without a task as well: the in-flight record is dropped, and a general sentence comes
  // back because no summary was given.
  expect(await manager.completeActiveTask()).toBe("Active task marked 100% completed.");
  expect(inflightTask.getState()).toBeNull();

  await manager.startOrRefineActiveTask("Get the Stripe invoices");
  expect(await manager.completeActiveTask("Saved 12 invoices")).toBe("Saved 12 invoices");
  expect([statuses(), botStatuses(), manager.formatActiveTaskMarkdown()]).toEqual(["done done done", "done done done", ""]);
  // A finished task is no longer printed, but a question puts it back in view with its steps still
  // done.
  await manager.pauseActiveTaskForUser("Anything else?");
  expect(manager.formatActiveTaskMarkdown()).toContain("3/3 STEPS DONE");

  inflightTask.update(() => running);
  await manager.clearActiveTask();
  // Clearing leaves the bot an empty checklist, hence the empty text and not undefined.
  expect([manager.getActiveTaskArtifact(), botStatuses(), inflightTask.getState()]).toEqual([null, "", null]);
});

it("shows how far the task is with the bot that works on it, whichever the owner turns to", async () => {
  const [cook, clerk] = [await manager.programOrUpgradeBot({ name: "Cook" }), await manager.programOrUpgradeBot({ name: "Clerk" })];
  // Names the cook as the bot at work, though the clerk was set up after it. Only botId and
  // sessionId matter here, so the cast leaves out the rest of the facts.
  setTaskAtWork({ sessionId: getTurnSessionId(), botId: cook.id } as TaskFacts);
  await manager.startOrRefineActiveTask("Get the Stripe invoices");
  await manager.recordActiveTaskToolStep("navigate");
  const stepsOf = ({ id }: typeof cook) => manager.resolveTargetBot(id).autonomousChecklist?.map(({ status }) => status);
  // The clerk's empty list shows that progress goes to the bot at work alone.
  expect([stepsOf(cook), stepsOf(clerk)]).toEqual([["done", "in_progress", "pending"], []]);
  await manager.clearActiveTask();
  expect(stepsOf(cook)).toEqual([]);
  // Module state again: left in place, it would tie later tests to the cook.
  setTaskAtWork(null);
});

// Both tasks have a "step_1", so a tick that went to the wrong chat would show up in the garden's
// steps.
it("keeps each chat's task as far as it is, whatever the same bot does in another one", async () => {
  const chats = ["kitchen", "garden"];
  for (const chat of chats) {
    chatStore.setActiveSession(chat);
    await manager.startOrRefineActiveTask(`Tidy up the ${chat}`, { checklist: [{ step: `Go to the ${chat}` }, { step: "Sweep" }] });
  }
  chatStore.setActiveSession("kitchen");
  expect(manager.concernsActiveTask("go on")).toBe(true);
  const { checklist } = await manager.updateActiveTaskChecklist([], "step_1", "done");
  expect(checklist.map(({ step }) => step)).toEqual(["Go to the kitchen", "Sweep"]);
  // Switches the chat before each reading, because statuses tells about the task of the chat that
  // is open.
  const shown = chats.map((chat) => {
    chatStore.setActiveSession(chat);
    return statuses();
  });
  expect(shown).toEqual(["done in_progress", "in_progress pending"]);
  chatStore.setActiveSession("cellar");
  // A chat without a task gets an empty checklist back; the step isn't looked for in the tasks of
  // other chats.
  expect(await manager.updateActiveTaskChecklist([], "Sweep", "done")).toMatchObject({ checklist: [] });
  chatStore.setActiveSession("");
});

it("brings the task back with the next start", async () => {
  const task = await manager.startOrRefineActiveTask("Get the Stripe invoices");
  // Made within the same test, so the storage hasn't been cleared in between and the new manager
  // can find the task there.
  const next = createBotManager();
  // start gives back a function, which is called at once; the task has to be there all the same.
  next.start()();
  expect(next.getActiveTaskArtifact()).toEqual(task);
});
