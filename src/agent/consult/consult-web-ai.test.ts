// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { createDockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { consultWebAi } from "#agent/tools/review-tools.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { runArchitectReview } from "#plans/reviews/run-architect-review.ts";
import { allReviews } from "#plans/reviews/records/review-state.ts";
import { consultWebAiArchitectFollowUp } from "./architect-follow-up.ts";
import { noteTalk } from "./chat/consulted-tabs.ts";
import { explainUnknownChat, findProvider } from "./chat/find-provider.ts";
import { findOpenChats } from "./chat/open-chats.ts";
import { executeConsultWebAi } from "./consult-web-ai.ts";

// Without a factory, every function of the module becomes a mock that returns undefined, so no
// test reaches a real model. Vitest hoists this call above the imports.
vi.mock("#plans/reviews/run-architect-review.ts");

/**
 * Provider and model appear joined in the text for the model, as openai/gpt-5.4, which the first
 * test looks for.
 */
const review = { ok: true as const, text: "It is polite.", provider: "openai", model: "gpt-5.4", reviewId: "r", costUsd: 0.001, cachedTokens: 0, missionCallCount: 1 };

// The reset also forgets earlier calls, on which the check that nobody was called depends. The
// void matters: the chain returns the mock, itself a function, and Vitest would run a function
// returned from beforeEach as cleanup.
beforeEach(() => void vi.mocked(runArchitectReview).mockReset().mockResolvedValue(review));

/** No page can be asked now. */
function agentWithoutChats() {
  // The real policy is taken once and two of its flags are overridden: the first makes the
  // consultation fail before a tab is opened, the second still lets the question go to the API.
  const agent = createDockedBrowserAgent();
  const policy = agent.evaluateCurrentRegulatedState();
  agent.evaluateCurrentRegulatedState = () => ({ ...policy, blockConsumerWebAiTabs: true, allowScrubbedSurgicalApiReview: true });
  return agent;
}

async function askGemini(prompt: string, siteName = "gemini"): Promise<string> {
  // The prompt is pinned under the same session id that the consultation gets, since that is how
  // it finds the owner's own words and sees whether he named an AI.
  setPinnedPrompt("here", prompt, { isOwners: true, goal: prompt });
  const agent = agentWithoutChats();
  return executeConsultWebAi(agent, { question: "Is it polite?", siteName, contextFiles: ["letter.md"] }, { sessionId: "here" });
}

it("never gives one AI's answer for another's", async () => {
  // The owner names no AI here, so once Gemini is ruled out the question goes to the API.
  // letter.md is not read, and the answer has to say so.
  const answer = await askGemini("Get a second opinion on this letter");
  expect(answer).toContain("Gemini has not answered. What follows is the answer of openai/gpt-5.4");
  expect(answer).toContain("FULL OPENAI/GPT-5.4 RESPONSE");
  expect(answer).toContain("Answered without letter.md");
  expect(answer).not.toMatch(/GEMINI/);
});

it("asks nobody else where the owner has named whom he wants to hear", async () => {
  // Now the owner's words name the provider, which rules out the API although the policy would
  // allow it. "Chat GPT" with a space has to count as well.
  expect(await askGemini("Ask Gemini whether this letter is polite")).toContain("Gemini gave no answer, and nobody else was asked");
  expect(await askGemini("Ask Chat GPT whether this letter is polite", "chatgpt")).toContain("ChatGPT gave no answer, and nobody else was asked");
  expect(runArchitectReview).not.toHaveBeenCalled();
});

// A list may come as an array or as one string with commas, and "none" means no files. Entries of
// an array are not split, so "Offer 3, final.md" stays one file. Any file turns the question into
// a plan audit.
it.each([
  [[], [], "question", "Question to ChatGPT"], ["none", [], "question", "Question to ChatGPT"],
  [["plan.md"], ["plan.md"], "plan_audit", "Senior Architect Review"], ["plan.md, src/a.ts", ["plan.md", "src/a.ts"], "plan_audit", "Senior Architect Review"],
  ["Offer 3, final.md", ["Offer 3, final.md"], "plan_audit", "Senior Architect Review"],
])("with the files %j, a question goes with %j and counts as %s", async (contextFiles, files, gate, title) => {
  const agent = agentWithoutChats();
  // The spy wraps the real function, so one run shows both the arguments passed on and the review
  // that results.
  const ask = vi.fn(executeConsultWebAi.bind(null, agent));
  const context = { task: { project: null }, signal: new AbortController().signal, runConsultWebAi: ask };
  await consultWebAi({ tool: "consult_web_ai", question: "Five names for a tea house", siteName: "chatgpt", contextFiles }, context as never);
  expect(allReviews().find(({ userQuestion }) => userQuestion === "Five names for a tea house")).toMatchObject({ gate, title });
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ contextFiles: files }), expect.anything());
});

it("asks the AI that the owner has open, where nobody names one", async () => {
  const agent = agentWithoutChats();
  // The shop is opened after the chat, so it isn't enough to look at the newest tab.
  agent.addTab({ url: "https://claude.ai/new", title: "Claude" });
  agent.addTab({ url: "https://shop.test/", title: "Shop" });
  expect(await executeConsultWebAi(agent, { question: "Is it polite?" })).toContain("Claude has not answered");
});

it("goes on in the conversation that the chat has begun, and not in another chat's", async () => {
  const agent = createDockedBrowserAgent();
  const [own, teas] = ["11111111", "22222222"].map((id) => agent.addTab({ url: `https://chatgpt.com/c/${id}` }));
  // This tab takes the front, so that neither conversation can win merely by being the active one.
  const shop = agent.addTab({ url: "https://shop.test/" });
  if (teas) noteTalk(teas.id, teas.url, "tea");
  const wanted = (sessionId: string) => findOpenChats(agent, undefined, sessionId).map(({ tabId }) => tabId);
  // The bakery's chat has begun no conversation; it gets the tab that nobody has noted, not the
  // one kept for tea.
  expect([wanted("tea")[0], wanted("bakery")[0], shop.id]).toEqual([teas?.id, own?.id, agent.activeTabId]);
});

it("knows after a restart for which chat a conversation was begun", async () => {
  const talk = { tabId: "tab", url: "https://chatgpt.com/c/33333333" };
  noteTalk(talk.tabId, talk.url, "tea");
  // Clearing the module cache makes the import below run the module afresh, with none of its
  // earlier variables. What it still knows must have been stored outside them. The same tab at
  // another conversation's address belongs to no chat.
  vi.resetModules();
  const { chatOfTalk } = await import("./chat/consulted-tabs.ts");
  expect([chatOfTalk(talk), chatOfTalk({ ...talk, url: "https://chatgpt.com/c/44444444" })]).toEqual(["tea", ""]);
});

// A named provider wins over the open tab; only without a name does the open Gemini decide.
it.each([["claude", "claude"], ["gemini", "gemini"], [undefined, "gemini"]])("puts a question about the review of %s to %s, while Gemini is open", async (providerHint, provider) => {
  const agent = agentWithoutChats();
  agent.addTab({ url: "https://gemini.google.com/app/1a2b3c4d", title: "Gemini" });
  const { reviewId } = await consultWebAiArchitectFollowUp(agent, { question: "What of the second point?", providerHint });
  expect(allReviews().find((found) => found.reviewId === reviewId)?.provider).toBe(provider);
});

// "N/A" counts as no name at all, so the address given as second argument decides. A host that
// contains "claude" proves nothing, and "Claude Code" is not taken for the chat.
it.each([
  ["Chat GPT", "chatgpt"], ["GPT-5", "chatgpt"], ["GPT5", "chatgpt"], ["Google Gemini", "gemini"], ["my claude", "claude"], ["DeepSeek", "deepseek"], ["https://grok.com/c/1", "grok"],
  ["Open AI", "chatgpt"], ["N/A", "gemini"], ["ask.test", undefined], ["https://claude.evil.test/", undefined], ["Mistral", undefined], ["Claude Code", undefined],
])("%s stands for %s", (name, provider) => {
  if (provider) expect(findProvider(name, "https://gemini.google.com/app")).toBe(provider);
  // An empty explanation means that the name is usable, so both functions have to agree on what
  // they know.
  expect(explainUnknownChat(name) === "").toBe(provider !== undefined);
});
