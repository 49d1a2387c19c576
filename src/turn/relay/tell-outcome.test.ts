// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { noteAccount } from "#agent/browser/actions/guards/known-accounts.ts";
import type { SecondLook } from "#agent/browser/actions/second-look/second-look.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { noteToolUsed } from "#agent/task/owners-affairs.ts";
import { currentTask } from "#agent/task/take-task-facts.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { mayTellOutcome, noteBeginning } from "./tell-outcome.ts";

const look = vi.hoisted(() => ({ isAsked: false, taken: 0 }));
vi.mock("#agent/browser/actions/second-look/second-look.ts", () => ({
  takeSecondLook: async (): Promise<SecondLook> => {
    look.taken += 1;
    return { isAsked: look.isAsked, pays: false, unasked: "", reads: [], counts: [], deed: "" };
  },
}));
const ask = vi.spyOn(dockedBrowserAgent, "requestMandatoryApproval").mockResolvedValue(false);

const message = { title: "How many teas are in the cart?", content: "There should be 120." } as BridgeMessage;

beforeEach(() => void Object.assign(look, { isAsked: false, taken: 0 }));

it.each<[string, { reads?: string; tool?: string; outcome?: string; isFree?: boolean }]>([
  ["the app under development", { reads: "http://localhost:3000/cart", outcome: "120 teas for 4800 EUR", isFree: true }],
  ["a page that anybody can read", { reads: "https://docs.test/cart", isFree: true }],
  ["the project's own files", { tool: "read_project_file", isFree: true }],
  ["a site at which the owner has an account", { reads: "https://mail.test/" }],
  ["a page that he has open", { reads: "https://desk.test/" }],
  ["his records", { tool: "db_query_records" }],
  ["a code that he has told in the chat", { outcome: "His code is 774411." }],
])("a coding program hears what was found out from %s", async (name, { reads, tool, outcome = "Two.", isFree = false }) => {
  noteAccount("https://mail.test/");
  const task = { ...currentTask(), sessionId: name };
  setPinnedPrompt(name, "The code of my safe is 774411.");
  dockedBrowserAgent.addTab({ url: "https://desk.test/" });
  noteBeginning(task);
  if (reads) noteOutsideWords(name, reads, "120 teas for 4800 EUR");
  if (tool) noteToolUsed(task, tool);
  const { signal } = new AbortController();
  expect([await mayTellOutcome(message, outcome, task, signal), look.taken]).toEqual([isFree, isFree ? 0 : 1]);
  look.isAsked = true;
  const asked = ask.mock.calls.length;
  expect([await mayTellOutcome(message, outcome, task, signal), ask.mock.calls.length]).toEqual([true, asked]);
});
