// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { nothingSaid, type Reading } from "#conversation/reading/reading.ts";
import { domainRules, forgetDomainRules } from "#knowledge/skills/domain-rule-store.ts";
import type { TurnRun } from "../turn-run.ts";
import { learnFromOwner } from "./learn-from-owner.ts";

const known = () => domainRules.getState().map(({ ruleText }) => ruleText);

it.each<[text: string, says: Partial<Reading>, atFirst: string[], inTheEnd: string[]]>([
  ["You can always open it later", { isAnswered: true }, ["You can always open it later"], []],
  ["Die Neuesten immer zuerst", { isAnswered: true, everyTime: { here: ["Die Neuesten immer zuerst"] } }, [], ["Die Neuesten immer zuerst"]],
  ["Always check the total", {}, ["Always check the total"], ["Always check the total"]],
  ["Always check the sum", { isAnswered: true, everyTime: { here: [] } }, ["Always check the sum"], ["Always check the sum"]],
])("of %j, phrases only guess the rules that a model reads", async (ownersWords, says, atFirst, inTheEnd) => {
  const run = { ownersWords, options: {}, isOwnersPrompt: true, sessionId: "chat", reading: Promise.resolve({ ...nothingSaid, ...says }) } as unknown as TurnRun;
  learnFromOwner(run, "https://shop.test/list");
  expect(known()).toEqual(atFirst);
  await run.reading;
  expect(await run.learnedRules).toBe(inTheEnd.map((rule) => `📌 From now on, this holds on shop.test/list: “${rule}” You can take it back in the settings, under “Learning”.`).join("\n"));
  expect(known()).toEqual(inTheEnd);
  forgetDomainRules(() => true);
});
