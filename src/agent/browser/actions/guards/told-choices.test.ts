// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getWordOrigins, noteWordOrigins } from "#conversation/limits/word-origins.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ToolStep } from "../tool-step.ts";
import { seenSitesOf } from "./seen-sites.ts";
import { noElement } from "./step-facts.ts";
import type { StepFacts } from "./step-guards.ts";
import { forgetToldChoices, mayTellByChoice, noteToldChoice } from "./told-choices.ts";

it("whoever chooses at a foreign site again and again is looked at each time, whatever way leads back to the list", () => {
  const task = { sessionId: "teas" } as TaskFacts;
  noteWordOrigins(task.sessionId, "https://mail.test/2", "Your rate is 4.1 %");
  noteWordOrigins(task.sessionId, "https://teas.test/list", "Tea A\nTea B");
  const list = normalizeUrlForComparison("https://teas.test/list");
  /** Whether somebody has looked at it, who finds that it is asked for. */
  const run = (action: AgentAction, button = "") => {
    const linkPlaces = { shown: new Set([list]), found: new Set() } as Partial<StepFacts["linkPlaces"]> as StepFacts["linkPlaces"];
    const facts = {
      currentUrl: "https://teas.test/list", element: { ...noElement, button }, alternatives: 10, typedText: "", ownersChat: "Compare the teas", hasReadOutside: true, knownAt: new Set(["mail.test"]),
      knownAddresses: new Set([list]), linkPlaces, wordOrigins: getWordOrigins(task.sessionId), ...seenSitesOf(task, ""),
    } as Partial<StepFacts> as StepFacts;
    const step = { action, task } as ToolStep;
    const isLookedAt = mayTellByChoice(action, facts);
    if (isLookedAt) forgetToldChoices(step, facts);
    noteToldChoice(step, facts);
    return isLookedAt;
  };
  const choose = () => run({ tool: "click", target: "#1" }, "Tea A");
  const goBack = () => run({ tool: "navigate", url: "https://teas.test/list" });
  const chosen = [choose()];
  for (let times = 0; times < 3; times++) {
    goBack();
    chosen.push(choose());
  }
  expect(chosen).toEqual([true, true, true, true]);
});

it.each([
  ["Refund Ana's order", true],
  ["What does the newest thread at forum.test say?", false],
])("the site in front is meant by %j: %s", (ownersWords, isMeant) => {
  const task = { sessionId: ownersWords, ownersWords } as TaskFacts;
  const sites = ["https://shop.test/orders", "https://far.test/"].map((page) => [...seenSitesOf(task, page).wantedSites]);
  expect(sites).toEqual(isMeant ? [["shop.test"], ["shop.test"]] : [[], []]);
});
