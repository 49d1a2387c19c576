// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createDockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import type { TurnRun } from "../turn-run.ts";
import { leaveTurn, takeTurn } from "../turn-slot.ts";
import { notesForTask } from "./notes-for-task.ts";

it("recalls the company's note for the task among those of many weeks, and the newest, but tells a coding program none", async () => {
  const agent = createDockedBrowserAgent();
  const note = { category: "general", companyEntityId: "", companyName: "" };
  // The newest come first. The 60 supplier notes alone make some 6,700 characters against a budget
  // of 4,000, so the old refund note at the end can only get in by being recalled for the task.
  // Oak's note is the newest and also speaks of refunds, so only the company filter keeps it out.
  agent.memories = [
    { ...note, id: "oak", title: "Refunds at Oak", content: "A refund takes a month.", companyEntityId: "oak", companyName: "Oak", updatedAt: 101 },
    ...Array.from({ length: 60 }, (_, index) => ({ ...note, id: `${index}`, title: `Supplier ${index}`, content: "Delivers in the morning. ".repeat(4), updatedAt: 100 - index })),
    { ...note, id: "old", title: "Refunds", content: `${"Within 30 days, with the receipt. ".repeat(10)}Never for opened tea.`, updatedAt: 1 },
  ];
  setPinnedPrompt("default_session", "Answer the customer who wants a refund for a tin");
  const notes = notesForTask(agent).join("\n");
  // The pinned prompt belongs to the session and not to the agent, so it is cleared by hand.
  setPinnedPrompt("default_session", "");
  expect(notes).toContain("Never for opened tea.");
  expect(notes).toContain("Supplier 0:");
  expect(notes).not.toContain("Oak");
  // The notes may take 4,000 characters; the rest leaves room for the line breaks of the join.
  expect(notes.length).toBeLessThan(5000);
  // Only replyToBridge matters here: once the run holds the turn slot, notesForTask answers an
  // empty list before it looks at any memory.
  const run = { sessionId: "default_session", options: { replyToBridge: true }, stepLog: [], history: [] } as unknown as TurnRun;
  await takeTurn(run);
  expect(notesForTask(agent)).toEqual([]);
  leaveTurn(run);
});
