/*
 * Tables of finish and ask parameters check the exact text the owner gets, with the tool name
 * added to each row before the call.
 */
import { expect, it } from "vitest";
import { lastWordsIn, questionIn } from "./last-words.ts";

// A bare state such as "success" is dropped unless it stands under `summary`, so "Done." stays.
// "booked" goes because the summary already contains it, and `booking_info` is found only as a
// text with a space in it.
it.each<[Record<string, unknown>, string]>([
  [{ message: "Table for 6, number T-318." }, "Table for 6, number T-318."],
  [{ answer: "0431 555 200", result: "success" }, "0431 555 200"],
  [{ summary: "The table is booked.", result: "Number T-318", message: "booked" }, "The table is booked.\n\nNumber T-318"],
  [{ result: { number: "T-318", at: ["Friday", "7 pm"] } }, "- number: T-318\n- at: Friday, 7 pm"],
  [{ text: "It is open until 6.", status: "completed" }, "It is open until 6."],
  [{ booking_info: "T-318 on Friday", status: "done" }, "T-318 on Friday"],
  [{ summary: "Done." }, "Done."],
  [{ success: true, result: "ok" }, ""],
])("%j tells the owner %j", (parameters, words) => {
  expect(lastWordsIn({ tool: "finish_task", ...parameters })).toBe(words);
});

// Options that the question already names aren't listed again, and nested questions bring their
// own options along.
it.each<[Record<string, unknown>, string]>([
  [{ question: "Which address?", options: ["Oak Street", "Elm Street"] }, "Which address?\n- Oak Street\n- Elm Street"],
  [{ question: "Oak Street or Elm Street?", choices: ["Oak Street", "Elm Street"] }, "Oak Street or Elm Street?"],
  [{ questions: [{ question: "When?", options: [{ label: "Today", value: "today" }, { label: "Later", description: "in May" }] }] }, "When?\n- Today\n- Later: in May"],
  [{ options: [] }, ""],
])("%j asks the owner %j", (parameters, words) => {
  expect(questionIn({ tool: "ask_user", ...parameters })).toBe(words);
});
