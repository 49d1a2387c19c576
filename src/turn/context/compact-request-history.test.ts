// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { readingStart } from "#agent/browser/snapshot/reading-marks.ts";
import { updateMissionLedgerForPrompt } from "#conversation/ledger/mission-lifecycle.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { compactRequestHistory as compact } from "./compact-request-history.ts";

/**
 * Room of 1000 characters, which the test with big.js relies on: that file's result is longer than
 * this.
 */
const compactRequestHistory = (messages: ChatMessage[]) => compact(messages, 1000);
let count = 0;
/**
 * "more" is spread last, so a test can replace the id as well, as step() does.
 */
const message = (role: ChatMessage["role"], content: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `msg_${count++}_x`, role, content, timestamp: 0, ...more,
});
const picture = { id: "1", name: "a.png", mimeType: "image/png", kind: "image", sizeBytes: 1 } as const;

/**
 * A task's messages alternate: even indices are the assistant's actions, odd ones what was seen
 * after them, with a picture. Their ids contain "_step_", unlike those of ordinary messages.
 */
const step = (index: number): ChatMessage =>
  index % 2 === 0
    ? message("assistant", "I click.", { id: `msg_${index}_step_${index}_a`, executedActions: [`click ${index}`] })
    : message("user", `seen ${index}`, { id: `msg_${index}_step_${index}_obs`, attachments: [picture] });

it("sends the last six earlier messages, cut, and the newest one whole", () => {
  const earlier = Array.from({ length: 8 }, (_, index) => message("user", `${index}${"x".repeat(1999)}`, { attachments: [picture] }));
  const newest = message("user", "y".repeat(5000), { attachments: [picture] });
  const sent = compactRequestHistory([...earlier, newest]);
  expect(sent).toHaveLength(7);
  expect(sent[0]).not.toHaveProperty("attachments");
  // Of indices 0 to 7 the last six begin at 2. Its 2000 characters are cut to the first 750 (the
  // digit and 749 x), a separator of 5 and the last 800, which makes the 1555 expected below.
  expect(sent[0]?.content).toBe(`2${"x".repeat(749)}\n...\n${"x".repeat(800)}`);
  expect(sent.at(-1)).toEqual(newest);
  // As far as there is room, the owner can ask about the midst of what was said last.
  expect(compact([...earlier, newest], 1000, 4500).map(({ content }) => content.length)).toEqual([1555, 1555, 1555, 1555, 2000, 2000, 5000]);
});

// Each row gives a reply and what is sent of it before "And now?"; an empty list means that the
// reply is left out. An error alone drops a reply, but text or findings from before the error are
// kept. An empty reply counts as unfinished, while a blank one with a reasoning time gets a
// placeholder.
it.each<[string, Partial<ChatMessage>, string[]]>([
  ["a refusal", { content: "I'm sorry, but I can’t assist with that." }, []],
  ["an excuse", { content: "The top-bar icons of this page are currently protected." }, []],
  ["what is wrong with the owner's code", { content: "There is a script execution error in cart.js." }, ["There is a script execution error in cart.js."]],
  ["a receipt of moved messages", { content: "…", isColdReceipt: true }, []],
  ["a receipt of a routed message", { content: "…", isRoutedReceipt: true }, []],
  ["a turn that was cut off before it could say anything", { content: "" }, [expect.stringContaining("is not finished")]],
  ["a reply without text", { content: " ", reasoningDurationMs: 5 }, ["[Autonomous browser steps executed — see ACTIVE_TASK.md for live step log]"]],
  ["an ordinary reply", { content: "I can build it." }, ["I can build it."]],
  ["a reply that failed", { content: "", error: "Overloaded" }, []],
  ["a reply that broke off", { content: "I can bui", error: "The connection broke." }, ["I can bui"]],
  [
    "a task that broke off",
    { content: "", error: "Overloaded", reasoningTimeline: [{ stepIndex: 1, focus: "Found so far: two.", isDone: true }] },
    ["Found so far: two."],
  ],
])("handles %s", (_name, reply, sent) => {
  const history = [message("assistant", "", reply), message("user", "And now?")];
  expect(compactRequestHistory(history).map(({ content }) => content)).toEqual([...sent, "And now?"]);
});

// "Why?" is asked three times and fails twice; one of them is sent, and the failed replies leave
// no trace.
it("leaves out what the owner sent again after a failure", () => {
  const failed = message("assistant", "", { error: "Overloaded" });
  const history = [message("user", "Hi"), message("assistant", "Hello"), message("user", "Why?"), failed, message("user", "Why?"), failed];
  expect(compactRequestHistory([...history, message("user", "Why?")]).map(({ content }) => content)).toEqual(["Hi", "Hello", "Why?"]);
});

// The numbers fit a cut in whole sixes: of 13 messages 12 go and 1 stays, of 12 six go, of 6 none.
// Actions stand only at even indices, so 12 dropped messages make 6 actions and 6 make 3.
it.each([
  [13, 1, 6],
  [12, 6, 3],
  [6, 6, 0],
])("of %i step messages keeps %i and sums up %i actions", (steps, kept, summedUp) => {
  const goal = message("user", "Order mulch", { attachments: [picture] });
  const sent = compactRequestHistory([message("user", "Hi"), goal, ...Array.from({ length: steps }, (_, index) => step(index))]);
  expect(sent.map(({ content }) => content).slice(0, 2)).toEqual(["Hi", "Order mulch"]);
  expect(sent[1]).not.toHaveProperty("attachments");
  expect(sent).toHaveLength(2 + kept);
  const last = sent.at(-1)?.content ?? "";
  // The summary is put before the text of the last message, which must itself stay whole at the
  // end.
  expect(last.endsWith(step(steps - 1).content)).toBe(true);
  expect(last.includes("ORIGINAL GOAL: Order mulch")).toBe(summedUp > 0);
  expect(last.includes(`COMPLETED EARLIER ACTIONS (${summedUp} steps): click 0 -> `)).toBe(summedUp > 0);
});

// Only the line with the excuse goes. A whole reply that is nothing but an excuse is dropped, as
// the table above shows.
it("leaves out a step's excuse, but not what the step did", () => {
  const [act, found] = ['<vyra_action>{"tool":"run_local_script"}</vyra_action>', "Found so far: line 4 is wrong."];
  const steps = [{ ...step(0), content: `Script execution is restricted here.\n${found}\n${act}` }, step(1)];
  expect(compactRequestHistory([message("user", "Mend it"), ...steps]).map(({ content }) => content)).toEqual(["Mend it", `${found}\n${act}`, "seen 1"]);
});

// Of nine steps the last three stay, and the page in step 5 stays together with step 4, the action
// that led to it. With the goal that makes six messages. Steps 0 to 3 are summed up: "click 0" as
// done, step 2 as failed.
it("keeps the page at work in view, and lists no failed step as done", () => {
  const steps = Array.from({ length: 9 }, (_, index) => step(index));
  steps[2] = { ...step(2), executedActions: ['click "Pay" (failed)'] };
  steps[5] = { ...step(5), content: `Opened.\n${readingStart}\nthe page` };
  const sent = compactRequestHistory([message("user", "Order mulch"), ...steps]).map(({ content }) => content);
  expect(sent).toHaveLength(6);
  expect(sent[2]).toContain("the page");
  expect(sent.at(-1)).toContain('COMPLETED EARLIER ACTIONS (1 steps): click 0\nTRIED IN VAIN, NOT DONE (1 steps): click "Pay" (failed)\n');
});

// Step 8 edits the same file as the failed step 2, though with another text to find, so that
// failure is no longer listed. Nothing later repeats "Pay", which remains. Step 8 is itself still
// among the messages sent, so the kept steps count here too.
it("calls nothing vain that has worked at the next try", () => {
  const steps = Array.from({ length: 9 }, (_, index) => step(index));
  const edit = (text: string) => `{"tool":"edit_file","filePath":"menu.js","find":"${text}"}`;
  steps[2] = { ...step(2), executedActions: [`${edit("tee")} (failed)`] };
  steps[4] = { ...step(4), executedActions: ['click "Pay" (failed)'] };
  steps[8] = { ...step(8), executedActions: [edit("tea")] };
  const last = compactRequestHistory([message("user", "Mend the menu"), ...steps]).at(-1)?.content;
  expect(last).toContain('TRIED IN VAIN, NOT DONE (1 steps): click "Pay" (failed)\n');
});

// Sixteen step messages: the last four stay, and of the earlier ones results 3 to 5. The first
// server.js gives way to the newer one, big.js is over the room of 1000, and menu.js was written
// anew later. Their three actions, 0, 2 and 4, are what the summary lists.
it("keeps the last output and each file at work as it stands, as far as there is room", () => {
  const results = [
    "=== FILE: server.js (/shop) ===\nold", "=== FILE: big.js (/shop) ===\n" + "x".repeat(1000), "=== FILE: menu.js (/shop) ===\nmenu",
    "=== FILE: server.js (/shop) ===\nnew", "✅ Edited server.js, from line 2 on.", "=== AUTONOMOUS SCRIPT EXECUTION RESULT (Exit Code: 1) ===", "Listed.", "✅ Wrote menu.js (4 lines; there were 3).",
  ];
  const steps = results.flatMap((result, index) => [step(index * 2), { ...step(index * 2 + 1), content: result }]);
  const sent = compactRequestHistory([message("user", "Add a page"), ...steps]).map(({ content }) => content);
  // Messages at even places are the goal and the results; the actions stand between them.
  expect(sent.filter((_, index) => index % 2 === 0)).toEqual(["Add a page", results[3], results[4], results[5], results[6], expect.stringContaining(results[7] ?? "")]);
  expect(sent.at(-1)).toContain("(3 steps): click 0 -> click 2 -> click 4\n");
});

// "him" and "that" point back to the mail.test exchange, so it must be sent although its reply is
// marked with another site than the one the new prompt names.
it("keeps the last exchanges, whatever site they were about", () => {
  updateMissionLedgerForPrompt({ sessionId: "default_session", userPrompt: "Find Bo's address on mail.test" });
  const history = [message("user", "Find Bo's address on mail.test"), message("assistant", "Elm Street 4, says mail.test.", { missionId: "msn_1", missionDomainScope: "mail.test" })];
  const prompt = "Not Gmail: send him that via crm.test";
  updateMissionLedgerForPrompt({ sessionId: "default_session", userPrompt: prompt });
  expect(compactRequestHistory([...history, message("user", prompt)]).map(({ content }) => content)).toEqual([...history.map(({ content }) => content), prompt]);
});

// Findings of dropped steps move into the summary. Ana's debt is noted twice but listed once, and
// "Ana is done." stays out, as it doesn't follow "Found so far:".
it("takes along what the model has found so far, each fact once", () => {
  const notes = [
    "Found so far: Ana owes 12.", "**Found so far:** Ana owes 12. Bo owes\n- 7 for tea\n- 3 for cups", "I look on.", "Found so far: Cy owes 5.\n\nNow the next.",
    "I go on.", "Ana is done.", "Found so far: Cy owes 5. Di owes 1.",
  ];
  const steps = notes.flatMap((content, index) => [{ ...step(index * 2), content: `${content}\n<vyra_action>{}</vyra_action>` }, step(index * 2 + 1)]);
  // Reads the findings out of the last message sent, up to the line that begins with "Do NOT"; [^]
  // also matches line breaks, which the list about Bo needs.
  const found = (count: number) => /Found so far: ([^]*?)\nDo NOT/.exec(compactRequestHistory([message("user", "Who owes what?"), ...steps.slice(0, count)]).at(-1)?.content ?? "")?.[1];
  expect(found(10)).toBe("Ana owes 12. Bo owes\n- 7 for tea\n- 3 for cups");
  // Twelve messages are dropped here, the note about Cy among them. It isn't listed, because the
  // kept step 12 still says that Cy owes 5.
  expect(found(14)).toBe("Ana owes 12. Bo owes\n- 7 for tea\n- 3 for cups");
  expect(found(13)).toBe("Ana owes 12. Bo owes\n- 7 for tea\n- 3 for cups");
});
