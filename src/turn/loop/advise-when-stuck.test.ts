// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { StepResult } from "#agent/browser/actions/step-result.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { runArchitectReview } from "#plans/reviews/run-architect-review.ts";
import * as rescue from "#plans/reviews/stuck-step-rescue.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { runChatTurn } from "../run-chat-turn.ts";

// Mocked without a factory, its function answers undefined until beforeEach gives it the replies
// of a turn.
vi.mock("#models/clients/stream-chat-completion.ts");
vi.mock("#models/clients/ask-reviewer.ts", () => ({ askReviewer: async () => ({ ok: false }) }));
vi.mock("#plans/reviews/run-architect-review.ts");
// With spy, the real functions go on working, so the tests run the true parsing of an answer and
// the true rescue prompt, and can still look at the calls or replace a single function.
vi.mock("#plans/reviews/stuck-step-rescue.ts", { spy: true });
vi.mock("../routing/ready-model.ts");

const act = (action: object) => `<vyra_action>${JSON.stringify(action)}</vyra_action>`;
const runStep = vi.spyOn(dockedBrowserAgent, "runStep");
/**
 * Taken before getState is replaced: read inside the mock, it would call the mock again without
 * end. The fixed address keeps all the steps on one page, which is what lets two failures add up
 * there.
 */
const atStart = dockedBrowserAgent.getState();
vi.spyOn(dockedBrowserAgent, "getState").mockImplementation(() => ({ ...atStart, currentUrl: "https://shop.test/" }));
/**
 * Steps as short words, in the order in which they ran: "click #1", or just "read_page" where
 * there is no target.
 */
const steps = () => runStep.mock.calls.map(([{ tool, target }]) => [tool, target].filter(Boolean).join(" "));

beforeEach(async () => {
  // The spies live as long as the file, so without this steps() and the call counts would include
  // the tests before.
  vi.clearAllMocks();
  chatStore.updateSessions(() => [{ id: "here", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" }]);
  chatStore.setActiveSession("here");
  const { providers } = loadSettings();
  await updateSettings((settings) => ({
    ...settings, activeProvider: "openai", activeModel: "gpt-5.4", providers: { ...providers, openai: { ...providers.openai, apiKey: "sk-test" } },
  }));
  // A turn takes one reply per model call: two clicks on different elements, then a closing
  // sentence without an action, which ends it.
  const replies = [act({ tool: "click", target: "#1" }), act({ tool: "click", target: "#2" }), "It is paid."];
  vi.mocked(streamChatCompletion).mockImplementation(async () => ({ ok: true, text: replies.shift() ?? "", isAborted: false }));
  const review = { ok: true as const, provider: "", model: "", reviewId: "", costUsd: 0, cachedTokens: 0, missionCallCount: 1 };
  vi.mocked(runArchitectReview).mockResolvedValue({ ...review, text: act({ tool: "click", target: "#9" }) });
});

/**
 * Gives the outcome to clicks on anything but #9; other steps succeed with a reading of the page.
 * That reading has "#9" at the start of a line, which is where the adviser looks for element
 * numbers.
 */
function pageAnswers(outcome: StepResult["outcome"]): void {
  runStep.mockImplementation(async ({ tool, target }) => {
    return tool === "click" && target !== "#9" ? { outcome, text: `${target} could not be clicked.` } : { outcome: "done", text: "CURRENT URL: https://shop.test/\n#9 button \"Pay\"" };
  });
}

/**
 * The last message of the latest model call, so what the model was told just before its final
 * reply.
 */
const heard = () => vi.mocked(streamChatCompletion).mock.lastCall?.[0].at(-1)?.content ?? "";

it("brings the model another one's advice once a page has failed twice, and takes no step for it", async () => {
  pageAnswers("failed");
  await runChatTurn("Pay the cart");
  // Both clicks are the model's own. The read_page comes from the adviser, which wants a fresh
  // reading for the other model; a "click #9" here would mean that the advice had been carried out
  // instead of passed on.
  expect(steps()).toEqual(["click #1", "click #2", "read_page"]);
  // One message holds all three parts in this order, because the adviser replaces the last step's
  // message with its text, the new reading and the advice.
  expect(heard()).toMatch(/#2 could not be clicked\.[^]*#9 button "Pay"[^]*would go on with \{"tool":"click","target":"#9"\}[^]*ask him/);
  expect(runArchitectReview).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ mode: "stuck_dom_rescue", companyEntityId: companyOfProject(null), titleOverride: "Help with a stuck step", userQuestion: "Pay the cart", goalSummary: "Pay the cart", visibleDomIds: [9] }));
});

/**
 * The recipe names an action of its own, "scroll", so a reader that didn't cut it out could take
 * it for the step.
 */
const recipe = '<selector_recipe>{"action":"scroll","ariaName":"Pay"}</selector_recipe>';
const step = '{"tool":"click","target":"#9"}';
// Ways in which a model may miss the asked form: bare JSON, a code fence, the recipe first, a tag
// left open or closed wrongly, a tag with an attribute. In the last one, the well-formed step to
// #3 stands within the model's thinking and must lose to the bare one to #9.
it.each([
  `${step}\n${recipe}`,
  `Press it.\n\`\`\`json\n${step}\n\`\`\`\n${recipe}`,
  `${recipe}\n${step}`,
  `<vyra_action>${step}`,
  `<vyra_action>${step}</action>\n${recipe}`,
  `<vyra_action type="click">${step}</vyra_action>`,
  `<think>${act({ tool: "click", target: "#3" })} would go too far.</think>${step}`,
])("takes the step from an answer like %s", async (text) => {
  pageAnswers("failed");
  vi.mocked(runArchitectReview).mockResolvedValue({ ok: true, provider: "", model: "", reviewId: "", costUsd: 0, cachedTokens: 0, missionCallCount: 1, text });
  await runChatTurn("Pay the cart");
  expect(heard()).toContain('would go on with {"tool":"click","target":"#9"}');
});

it("keeps for the next time what the model has done on that advice", async () => {
  pageAnswers("failed");
  // Takes the place of what pageAnswers has set up: now #9 works too, and brings the label under
  // which the page knows it.
  runStep.mockImplementation(async ({ tool, target }) => (tool === "read_page" || target === "#9" ? { outcome: "done", text: `${tool} has worked.`, label: "Pay" } : { outcome: "failed", text: "No." }));
  // Answers in place of the real function, so that nothing is stored.
  const save = vi.mocked(rescue.saveRescuedStepAsPlaybook).mockResolvedValue(null);
  vi.mocked(runArchitectReview).mockResolvedValue({ ok: true, provider: "", model: "", reviewId: "", costUsd: 0, cachedTokens: 0, missionCallCount: 1, text: `${act({ tool: "click", target: "#9" })}<selector_recipe>{"ariaName":"Buy"}</selector_recipe>` });
  // The third click is the advised one. Only a reply with the same tool and target as the advice
  // counts as following it.
  const replies = ["#1", "#2", "#9"].map((target) => act({ tool: "click", target }));
  vi.mocked(streamChatCompletion).mockImplementation(async () => ({ ok: true, text: replies.shift() ?? "It is paid.", isAborted: false }));
  await runChatTurn("Pay the cart");
  // The recipe said "Buy" and the page says "Pay": the page's own name is kept, since the other
  // model may have guessed.
  expect(save).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ step: expect.objectContaining({ ariaName: "Pay" }) }));
});

// A picture is at hand in both rows, so only the reviewer's model decides whether it goes along.
// It is expected without the prefix of its data URL.
it.each([["llava:7b", "iVBORw0KGgoA"], ["llama3:latest", undefined]])("shows the page to %s as %s", async (surgicalReviewerModel, screenshotBase64) => {
  pageAnswers("failed");
  vi.spyOn(dockedBrowserAgent, "captureSetOfMarkScreenshotForVision").mockResolvedValue(true);
  vi.spyOn(dockedBrowserAgent, "takePendingPicture").mockReturnValue("data:image/png;base64,iVBORw0KGgoA");
  localModelHost.change({ ollamaOnline: true, installedOllamaModels: ["llama3:latest", "llava:7b"] });
  await updateSettings((settings) => ({ ...settings, surgicalReviewerProvider: "local", surgicalReviewerModel }));
  await runChatTurn("Pay the cart");
  // Settings and model host are shared by the tests of this file, and beforeEach resets neither
  // the reviewer nor the host. The picture's mock, too, would outlast the clearing of the calls.
  await updateSettings((settings) => ({ ...settings, surgicalReviewerProvider: "auto_byok", surgicalReviewerModel: "" }));
  localModelHost.change({ ollamaOnline: false, installedOllamaModels: [] });
  vi.mocked(dockedBrowserAgent.takePendingPicture).mockRestore();
  expect(vi.mocked(runArchitectReview).mock.lastCall?.[0]).toMatchObject({ mode: "stuck_dom_rescue", screenshotBase64 });
});

// The first two rows change only the outcome: a step that was denied or refused says nothing about
// the page. The other two let the clicks fail as in the tests above, so that the settings alone
// keep the reviewer away.
it.each<[string, StepResult["outcome"], Parameters<typeof updateSettings>[0]]>([
  ["the owner has denied the steps", "denied", (settings) => settings],
  ["a rule has refused them", "refused", (settings) => settings],
  ["nothing may leave the computer", "failed", (settings) => ({ ...settings, strictLocalOnlyMode: true })],
  ["the owner works with his local model", "failed", (settings) => ({ ...settings, activeProvider: "local" })],
])("asks nobody when %s", async (_case, outcome, change) => {
  pageAnswers(outcome);
  await updateSettings(change);
  await runChatTurn("Pay the cart");
  // Only the strict mode has to be put back by hand; beforeEach sets the active provider anew.
  await updateSettings((settings) => ({ ...settings, strictLocalOnlyMode: false }));
  expect(runArchitectReview).not.toHaveBeenCalled();
});
