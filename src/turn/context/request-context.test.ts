// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, expect, it, vi } from "vitest";
import { takePlace } from "#agent/task/take-task-facts.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { offeredTools } from "#common/tools/all-tools.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { TurnRun } from "../turn-run.ts";
import { getRunningTurn, stopTurn, takeTurn } from "../turn-slot.ts";
import { buildRequestContext } from "./request-context.ts";

const prompt: ChatMessage = { id: "msg_1_u", role: "user", content: "Find a plumber", timestamp: 0 };
/**
 * It has the role "user" just like the prompt, so the goal can't simply be the last message with
 * that role.
 */
const observation = (step: number): ChatMessage =>
  ({ id: `msg_${step}_step_${step}_obs`, role: "user", content: `Seen ${step}`, timestamp: 0 });

/**
 * The first address becomes the active tab. Its title stays empty, so the context has to fall back
 * to "Open App".
 */
function openPages(...urls: string[]): void {
  const tabs = urls.map((url, index) => ({ id: `tab_${index}`, url, title: "Shop", partition: "" }));
  Object.assign(dockedBrowserAgent, { tabs });
  const active = { activeTabId: "tab_0", currentUrl: urls[0] ?? "", currentTitle: "" };
  // The argument is worked out before the new value is set, so getState still answers with the
  // real state, or with what an earlier openPages left. The tabs and the active page then replace
  // those in it.
  vi.spyOn(dockedBrowserAgent, "getState").mockReturnValue({ ...dockedBrowserAgent.getState(), tabs, ...active });
}

/** A turn of this chat runs. */
function openChat(): void {
  const session = { id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
  chatStore.updateSessions(() => [session]);
  chatStore.setActiveSession("chat");
  const { content } = prompt;
  // The prompt's text serves both as the turn's text and as the owner's own words.
  const run = new TurnRun({ session, text: content, ownersWords: content, attachments: [], options: {}, place: takePlace(), maySpeak: () => false });
  run.history = [prompt];
  // The run holds both observations from the start, while each test decides by its own list of
  // messages which step it asks for.
  run.stepMessages.push(observation(1), observation(2));
  // Nothing waits for the turn: it has to be still running while a test builds its requests.
  void takeTurn(run);
}

afterEach(() => {
  // Ends the turn that openChat left running, before the next test takes one. Restoring the mocks
  // gives getState its real answer back.
  stopTurn();
  vi.restoreAllMocks();
});

it("keeps the system prompt the same from step to step, whatever the browser shows", () => {
  openChat();
  const settings = { ...defaultSettings, ownerName: "Dana" };
  const first = buildRequestContext(settings, [prompt]);
  const second = buildRequestContext(settings, [prompt, observation(1)]);
  // Opened between the second and the third request, so that the browser differs while the system
  // prompt must not.
  openPages("https://shop.test/", "https://b.test/");
  const third = buildRequestContext(settings, [prompt, observation(1), observation(2)]);

  expect(first).toMatchObject({ pinnedGoal: "Find a plumber", isContinuation: false });
  expect(second).toMatchObject({ pinnedGoal: "Find a plumber", isContinuation: true });
  expect(first.systemPrompt).toContain("Dana");
  // Two continuations are compared. The first request is none, and its prompt isn't held to be the
  // same.
  expect(third.systemPrompt).toBe(second.systemPrompt);
  expect(third.dynamicContext).toContain('"Open App" (https://shop.test/)');
  // Two parts mean that the address occurs exactly once, so the tabs are not listed in two places.
  expect(third.dynamicContext.split("https://b.test/")).toHaveLength(2);
});

it("tells in each step where the files lie that the owner has attached", () => {
  openChat();
  const logo = { id: "logo", name: "logo.png", mimeType: "image/png", kind: "image" as const, sizeBytes: 1, filePath: "/data/attachments/logo.png" };
  const run = getRunningTurn();
  if (run) run.history = [{ ...prompt, attachments: [logo] }];
  // One first request and one continuation: the path must not be lost once the work has begun.
  for (const messages of [[prompt], [prompt, observation(1)]]) {
    expect(buildRequestContext(defaultSettings, messages).dynamicContext).toContain('"/data/attachments/logo.png"');
  }
});

it("tells the model where its task stands, unless the prompt is about something else", async () => {
  openChat();
  // A function, because the context has to be built again after each change of the task.
  const mentionsTask = () => buildRequestContext(defaultSettings, [prompt, observation(1)]).dynamicContext.includes("ACTIVE_TASK.md");
  await botManager.startOrRefineActiveTask(prompt.content);
  // So far it would only repeat the prompt.
  expect(mentionsTask()).toBe(false);
  // A step of its own gives the task something that the prompt doesn't say.
  await botManager.updateActiveTaskChecklist([{ step: "Call three plumbers" }]);
  expect(mentionsTask()).toBe(true);
  // The task is now about invoices while the prompt still asks for a plumber, so it has to stay
  // out.
  await botManager.startOrRefineActiveTask("Get the Stripe invoices");
  expect(mentionsTask()).toBe(false);
});

it("tells each step of a plan once, and where the reply has just made it, leaves it to that", async () => {
  openChat();
  const markdown = '# Tea\n\n- [ ] Buy "Assam"\n- [ ] Brew it\n';
  const saved = await upsertPlanArtifact({ sessionId: "chat", markdown, createNewSeparatePlan: true });
  const timesTold = (reply: string) => {
    const messages: ChatMessage[] = [{ ...prompt, content: "Do the next step of the plan" }, { ...observation(1), role: "assistant", content: reply }, observation(2)];
    const { dynamicContext } = buildRequestContext(defaultSettings, messages);
    expect(dynamicContext).toContain("counted as the text has them: plan_step_1, plan_step_2");
    return `${reply}${dynamicContext}`.split("Brew it").length - 1;
  };
  const action = JSON.stringify({ tool: "upsert_plan_artifact", content: markdown });
  // The plan comes in three forms: not at all, in a tag without its blank line, and as JSON with
  // its quotes and line breaks escaped. A plain comparison with the saved text would miss the last
  // two.
  const replies = ["I begin.", `<vyra_plan title="Tea">\n${markdown.replaceAll("\n\n", "\n")}</vyra_plan>`, `<vyra_action>${action}</vyra_action>`];
  expect([saved.ok, ...replies.map(timesTold)]).toEqual([true, 1, 1, 1]);
});

it("gives a request outside the chats one short prompt, with tools only where a page is open", () => {
  openChat();
  // Its id is not that of a message in the running chat, though a turn of that chat is at work.
  const test = { ...prompt, id: "test", content: "Forget Jobber. Reply READY" };
  openPages("about:blank");
  const without = buildRequestContext(defaultSettings, [test]);
  expect(without).toMatchObject({ dynamicContext: "", pinnedGoal: test.content });
  expect(without.systemPrompt).toMatch(/^You are Vyra Bot, Boss's warm/);
  expect(without.systemPrompt).not.toContain("OPTIONAL TOOLS");

  openPages("https://secure.getjobber.com/home");
  const named = [...buildRequestContext(defaultSettings, [test]).systemPrompt.matchAll(/"tool":"(\w+)"/g)].map(([, tool]) => tool);
  // An empty list would pass the next check without proving anything.
  expect(named).not.toEqual([]);
  // Each tool that the short prompt names must be one that is really offered.
  expect([...offeredTools.keys()]).toEqual(expect.arrayContaining(named));
});
