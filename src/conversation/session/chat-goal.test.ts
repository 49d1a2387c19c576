import { expect, it } from "vitest";
import { findAnsweredGoal, findWordsOfBrokenOff } from "./chat-goal.ts";
import type { ChatMessage } from "./chat-types.ts";

const said = (role: ChatMessage["role"], content: string, rest: Partial<ChatMessage> = {}): ChatMessage => ({ id: "", role, content, timestamp: 0, ...rest });
const task = said("user", "Only look at the invoices");

it.each<[string, ChatMessage[], string]>([
  ["a reload", [said("assistant", "", { isStopped: true })], task.content],
  ["his stop", [said("assistant", "Stopped."), said("user", "stop", { id: "msg_1_a_stop_u" }), said("assistant", "🛑", { id: "msg_2_a_stop_a" })], task.content],
  ["a fault, with what he has answered", [said("assistant", "Shall I pay them?"), said("user", "change nothing yet"), said("assistant", "", { error: "Overloaded" })], `${task.content}\nchange nothing yet`],
  ["its end", [said("assistant", "Three are open.")], ""],
])("goes on with a task after %s, held to what he said where it broke off", (_end, since, words) => {
  const messages = [said("user", "Hi"), said("assistant", "Hello."), task, ...since, said("user", "continue")];
  expect([findAnsweredGoal(messages), findWordsOfBrokenOff(messages)]).toEqual([task.content, words]);
});

it.each(["👍", "👍🏽", "y", "k.", "??"])("takes %j for no task of its own", (answer) => {
  expect(findAnsweredGoal([task, said("assistant", "Shall I pay them?"), said("user", answer)])).toBe(task.content);
});

it("takes nothing that a button has said for his own words", () => {
  const approval = said("user", "Approved. Do not edit files yourself", { displayLabel: "Approved" });
  expect(findWordsOfBrokenOff([approval, said("assistant", "", { isStopped: true }), said("user", "continue")])).toBe("");
});
