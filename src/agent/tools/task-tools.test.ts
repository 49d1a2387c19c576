// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { domainRules } from "#knowledge/skills/domain-rule-store.ts";
import { learnDomainRuleFromUserText } from "#knowledge/skills/domain-rules.ts";
import { normalizeProjectRecord, type ProjectRecord } from "#projects/hub/project-records.ts";
import { runOtherTool } from "../browser/actions/run-other-tool.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { followMemories } from "../browser/core/agent-memories.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { currentTask } from "../task/take-task-facts.ts";

// Saving under a title again replaces its content. The second text still holds the first, so
// nothing is lost and nothing is told; the third doesn't, so the old words are given back in the
// answer.
it("tells what a note doesn't keep", async () => {
  const agent = createDockedBrowserAgent();
  const { signal } = new AbortController();
  const remember = async (content: string) => resultOf(await runOtherTool({ agent, action: { tool: "save_memory", title: "Invoices", content }, signal, task: currentTask() })).text;
  const isSaved = '✅ Saved the memory "Invoices" for all companies.';
  expect(await remember("Net 14 days")).toBe(isSaved);
  expect(await remember("Net 14 days, sent on Fridays")).toBe(isSaved);
  expect(await remember("Go to Ana")).toContain('It takes the place of "Net 14 days, sent on Fridays"');
  expect(await remember("Go to Ana. Our EIN is 12-3456789")).toContain("[REDACTED_…] in it is not kept");
});

// Titles are compared whole: "Müller" is only a part of both and finds neither. Quotes, case and
// the umlaut make no difference, so "mrs muller" finds "Mrs Müller".
it("forgets a fact that is named by its title, and no other", async () => {
  const agent = createDockedBrowserAgent();
  followMemories(agent);
  const { signal } = new AbortController();
  const run = async (action: AgentAction) => resultOf(await runOtherTool({ agent, action, signal, task: currentTask() })).text;
  // One after the other, since each save has to be finished before the next begins.
  for (const title of ["Mrs Müller", "Mr Müller"]) await run({ tool: "save_memory", title, content: "Call after 5 pm" });
  expect(await run({ tool: "forget_memory", title: "Müller" })).toMatch(/^⚠️ Nothing was forgotten/);
  expect(await run({ tool: "forget_memory", title: '"mrs muller"' })).toBe('✅ Forgot "Mrs Müller": Call after 5 pm');
  expect(agent.memories.map(({ title }) => title).filter((title) => title.endsWith("Müller"))).toEqual(["Mr Müller"]);
});

// Unlike a fact, a rule may be named by a part of its words, as long as that part fits a single
// rule. "never click" fits both and forgets none; "never click merge" fits one.
it("forgets a rule for a site by its words, where it is plain which", async () => {
  for (const humanText of ["Never click Merge on Fridays.", "Never click Send"]) {
    learnDomainRuleFromUserText({ isDirectHumanInput: true, humanText, sessionId: "chat", currentUrl: "https://code.test/" });
  }
  const forget = async (title: string) =>
    resultOf(await runOtherTool({ agent: createDockedBrowserAgent(), action: { tool: "forget_memory", title }, signal: new AbortController().signal, task: currentTask() })).text;
  expect(await forget("never click")).toMatch(/^⚠️ Nothing was forgotten/);
  expect(await forget('"never click merge"')).toBe('✅ Forgot the rule for code.test: "Never click Merge on Fridays."');
  expect(domainRules.getState().map(({ ruleText }) => ruleText)).toEqual(["Never click Send"]);
});

it("takes a bot's note away or puts another in its place, but only where it is plain which", async () => {
  const bot = await botManager.programOrUpgradeBot({ name: "Clerk" });
  const [agent, { signal }] = [createDockedBrowserAgent(), new AbortController()];
  // Each call is a tool step of its own, made for this bot. Without a project no company name is
  // put before the note.
  const note = async (words: object, project: ProjectRecord | null = null) =>
    resultOf(await runOtherTool({ agent, action: { tool: "update_state_md", ...words }, signal, task: { ...currentTask(), botId: bot.id, project } })).text;
  // Takes the words after a dash and a bracket of five characters, such as "- [10:30] ", so the
  // time of the run doesn't matter to the comparison.
  const notes = () => botManager.resolveTargetBot(bot.id).stateMarkdown?.match(/(?<=^- \[.{5}\] ).*/gm);
  for (const content of ["Ana's phone is 0316 4417", "Ana's shop closes on Mondays", "Bo pays late"]) await note({ content });
  // "Ana's" begins two notes, so it isn't plain which one is meant and both stay.
  expect(await note({ replaces: "Ana's" })).toMatch(/^⚠️ Nothing was changed/);
  // The time and the case needn't be right for the note to be found. The new note is added at the
  // end and doesn't take the old one's place, which is why "Bo pays late" comes first below.
  await note({ replaces: "[10:30] ana's shop closes on mondays", content: "Ana's shop closes on Tuesdays" });
  // "none" as content counts as no content: the note is only taken out, and no note with the word
  // "none" is written.
  expect(await note({ replaces: "Ana's phone", content: "none" })).toMatch(/^✅ The note is gone/);
  expect(notes()).toEqual(["Bo pays late", "Ana's shop closes on Tuesdays"]);
  // Its owner writes notes without a dash.
  const learned = botManager.resolveTargetBot(bot.id).stateMarkdown ?? "";
  await botManager.correctBot(bot.id, { notes: `${learned}\nCy likes tea\n* Di is ill` });
  for (const replaces of ["Cy likes tea", "di is ill"]) expect(await note({ replaces })).toMatch(/^✅/);
  // Taking out both of the owner's lines has to give back exactly the text from before, with the
  // other notes unchanged.
  expect(botManager.resolveTargetBot(bot.id).stateMarkdown).toBe(learned);
  // It works for other companies, too.
  const oak = normalizeProjectRecord({ id: "oak", name: "website", companyName: "Oak", path: "" });
  // "none" in "replaces" likewise means that nothing is replaced, and content may come as a list.
  // The company is put before the first note, whose dash goes, but not before the second, which
  // already names Oak.
  for (const content of ["- Delivery costs 5 €", ["Oak closes at 6"]]) await note({ content, replaces: "none" }, oak);
  expect(notes()?.slice(2)).toEqual(["Oak: Delivery costs 5 €", "Oak closes at 6"]);
  expect(await note({ content: "His card is 4111 1111 1111 1111" })).toContain("is not kept");
});
