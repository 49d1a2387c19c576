/*
 * Pins down how single steps and whole lists of steps read to the owner, faults included.
 */
import { expect, it } from "vitest";
import { offeredTools } from "./all-tools.ts";
import { countSteps, stepInWords } from "./step-in-words.ts";

// Only a quoted name that is nothing but a number goes: "#175" gives way to the verb's object,
// while "Issue #175 (open)" stays, and brackets inside the quotes are no fault.
it.each([
  ['select "Chicago" in "City"', 'Chose "Chicago" in "City"'],
  ['select "Chicago" in "#175"', 'Chose "Chicago"'],
  ['click "#175"', "Clicked something on the page"],
  ['click "Issue #175 (open)"', 'Clicked "Issue #175 (open)"'],
  ['click "Delete" (denied)', 'Denied: click "Delete"'],
  ['click "Book" (held back)', 'Held back: click "Book"'],
  [`click "Refund…" (not done: it waited for the owner's yes)`, 'Not done: click "Refund…"'],
  ['click "Send" (stopped, but it may have gone out: look first)', 'Stopped, but it may have gone out: click "Send"'],
  ["read_page", "Read the page"],
  ['write_code_file "customers.csv" (failed)', 'Failed: write "customers.csv"'],
  ['notion_search "Prices"', 'Notion search "Prices"'],
  ["Compared the files by hand", "Compared the files by hand"],
  ["constructor", "Constructor"],
])("%s", (step, words) => expect(stepInWords(step)).toBe(words));

it("has words of its own for each tool", () => {
  // A tool without an entry in the verbs falls back to its name with spaces, which this filter
  // catches; a failure then shows the names.
  expect([...offeredTools.keys()].filter((tool) => stepInWords(tool).toLowerCase() === tool.replaceAll("_", " "))).toEqual([]);
});

it("says in the list's heading how it ended", () => {
  const lists = [["read_page"], ['click "Pay" (denied)'], ['click "Pay" (failed)', "read_page"], ["read_page", `click "Pay" (not done: it waited for the owner's yes)`], ["read_page", 'run_local_script "npm test" (failed)', "finish_task (failed)"], ["read_page", 'click "Confirm" (not done: the owner had the browser)']];
  // finish_task is one of the 3 steps but is passed over as the last, so the script's failure
  // shows. A fault before a good last step goes unmentioned.
  expect(lists.map(countSteps)).toEqual(["1 step", "1 step, denied", "2 steps", "2 steps, the last one not done", "3 steps, the last one failed", "2 steps"]);
});
