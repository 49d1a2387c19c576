// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { describeWaitingPlans } from "#plans/store/plan-prompt.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { answerPlanGate } from "./answer-approval.ts";

it("takes a plain yes beneath a waiting plan for its approval", async () => {
  const approved: string[] = [];
  // Ids are kept in the order of approval, which the checks at the end rely on.
  const end = onWindowEvent("daravor-execute-approved-plan", (approval) => void ("planId" in approval && approved.push(approval.planId)));
  const reply = { id: "a", role: "assistant" as const, content: "It waits.", timestamp: 0 };
  const chat = { title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [reply], provider: "", model: "" };
  chatStore.updateSessions(() => [{ ...chat, id: "chat" }, { ...chat, id: "other" }]);
  await upsertPlanArtifact({ planId: "move", sessionId: "chat", markdown: "# Delete it\n\n- [ ] Run the migration" });

  // The plan was saved a moment ago, so it is younger than the second that `answerPlanGate`
  // demands.
  expect(await answerPlanGate("chat", "yes")).toBe(false);
  // From here on the clock stands still, five seconds ahead. A plan saved later gets this frozen
  // time, so the clock has to be moved on again before that plan can be approved.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  // "delete it" repeats the plan's title, whose words mustn't count as a yes.
  for (const text of ["yes, but keep a copy", "perfect thank you", "delete it", "continue", "no", "What does it cost?"]) expect(await answerPlanGate("chat", text), text).toBe(false);
  expect(await answerPlanGate("other", "yes")).toBe(false);
  expect(await answerPlanGate("chat", "Yes, go ahead!")).toBe(true);
  // An approved plan no longer waits, so a second yes finds nothing to approve.
  expect(await answerPlanGate("chat", "yes")).toBe(false);
  expect(approved).toEqual(["move"]);

  chatStore.updateSessions((sessions) => sessions.map((some) => (some.id === "other" ? { ...some, messages: [{ ...reply, id: "b" }] } : some)));
  await upsertPlanArtifact({ planId: "shop", sessionId: "other", markdown: "# Delete the shop\n\n- [ ] Run the migration" });
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  expect(await answerPlanGate("other", "Looks good, build it")).toBe(true);

  await upsertPlanArtifact({ planId: "tea", sessionId: "other", markdown: "# Tea bar\n\n- [ ] Run the migration", createNewSeparatePlan: true });
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  chatStore.appendMessages("other", { ...reply, id: "c", content: "About a day." });
  // The newest message carries no card now. "Approve it" looks at that message alone; the word
  // "plan" in the second answer widens the search to the last nine, where the tea bar is found.
  expect([await answerPlanGate("other", "Approve it"), await answerPlanGate("other", "OK, approve the plan")]).toEqual([false, true]);
  await upsertPlanArtifact({ planId: "barn", sessionId: "other", markdown: "# Barn\n\n- [ ] Run the migration", createNewSeparatePlan: true });
  await upsertPlanArtifact({ planId: "yard", sessionId: "other", markdown: "# Yard plan\n\n- [ ] Run the migration", createNewSeparatePlan: true });
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
  expect(describeWaitingPlans("other")).toMatch(/2 PLANS WAIT.*"Barn"/);
  // "Approve the plan" fits both waiting plans, so neither is taken. "barn" stands in just one
  // title, which settles it.
  expect([await answerPlanGate("other", "Approve the plan"), await answerPlanGate("other", "Approve the barn plan")]).toEqual([false, true]);
  // The first two entries are "move" and "shop"; "yard" is still waiting.
  expect(approved.slice(2)).toEqual(["tea", "barn"]);
  end();
});
