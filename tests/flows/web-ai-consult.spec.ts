/*
 * Lets the studio put questions to a chat website in the agent's browser, and checks what arrives
 * there, what comes back and which tabs are touched. The first test goes the whole way from the
 * owner's message through the model's tool call; the other two call the page's port directly
 * through `ask`. Such a call stays pending while the test signs in, stops it or starts another.
 * The fixtures of the agent's door and of the scripted model are merged because the first test
 * needs both.
 */
import { mergeTests, type Page } from "@playwright/test";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { WebAiFollowUpRequest } from "../../src/agent/consult/consult-types.ts";
import type { webAiFollowUp } from "../../src/platform/ports.ts";
import { act, findAgent, runInPage, test as testWithDoor, type Agent } from "./agent-door.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test as testWithModel } from "./studio-with-model.ts";

const test = mergeTests(testWithDoor, testWithModel);
type PageWithPort = typeof globalThis & { webAiFollowUp: typeof webAiFollowUp };

/**
 * The hint stands before the spread, so a request that names its own provider wins. The promise
 * settles only when the port's call does, which lets a test act in between.
 */
const ask = (page: Page, request: WebAiFollowUpRequest) =>
  page.evaluate((asked) => (globalThis as PageWithPort).webAiFollowUp.call(asked), { providerHint: "chatgpt", ...request });

/** As the owner does: the agent leaves such pages to him. */
const press = (agent: Agent, button: string) =>
  runInPage(agent, `[...document.querySelectorAll("button")].find(({ textContent }) => textContent === "${button}").click()`);

/** In the newest tab, which stays behind the one in front. */
const runBehind = (agent: Agent, script: string) =>
  agent.evaluate(({ tabs, tabWebviews }, code) => tabWebviews.get(tabs.at(-1)?.id ?? "")?.executeJavaScript(code), script);

test("the agent shows a file to an AI chat that the owner is signed in to, and stays where it is", async ({ page, studio, model }) => {
  const consult = { tool: "consult_web_ai", question: "What does the plan overlook?", siteName: "chatgpt", contextFiles: ["plan.md"] };
  // One message from the owner uses up all three replies: the tools of the first two lead to
  // further requests, and the plain text of the third ends the turn. The shop's tab is opened just
  // before the question, so it is the one that must still be in front afterwards.
  model
    .say(replyWith(
      { tool: "create_coding_project", name: "Tea Shop" },
      { tool: "write_code_file", filePath: "plan.md", content: "# Sell tea to everybody" },
      { tool: "navigate", url: "http://ask.test/" },
    ))
    .say(replyWith({ tool: "click", target: "Sign in as Ana" }, { tool: "open_tab", url: "http://shop.test/" }, consult))
    .say("It overlooks two things.");
  await studio.open(page);
  const agent = await findAgent(page);
  await send(page, "Make a project called Tea Shop with a plan, and ask ChatGPT what the plan overlooks");
  await waitForReply(page, "It overlooks two things.");

  await expect(messages(page)).toContainText("Payments that fail twice are charged twice");
  expect(lastRequest(model)).toContain("where tries > 1;");
  // In the Markdown file the cell's own bar is written as `\|`, since a bare one would start a new
  // column.
  expect(readFileSync(join(studio.projectsFolder, "tea-shop/docs/web_ai_consult_latest.md"), "utf8")).toContain("| Export | open \\| late |");
  expect(await agent.evaluate(({ currentUrl }) => currentUrl)).toBe("http://shop.test/");
  await agent.evaluate((browserAgent) => browserAgent.switchTab("ask.test"));
  expect(await runInPage(agent, "document.querySelector('[data-message-author-role=user]').textContent")).toContain("Sell tea to everybody");
});

test("a long question waits for the owner's sign-in, arrives whole, and leaves alone what he is writing", async ({ page, studio }) => {
  // One line has 37 characters with its line break, so the context has 37 × 4600 = 170,200. The
  // page must report between 170,000 and 170,999, which leaves room for the question but reveals a
  // text that was cut.
  const long = { question: "Is this sound?", priorContext: "A line of the plan, as long as most.\n".repeat(4600) };
  const written = "document.querySelector('#prompt-textarea')?.textContent";
  await studio.open(page);
  const agent = await findAgent(page);
  // Left pending, because the question can only go out after the sign-in steps that follow.
  const asked = ask(page, long);
  await expect(page.getByText("Your question waits")).toBeVisible();
  await press(agent, "Sign in from a new place");
  await expect.poll(() => runInPage(agent, "document.title")).toBe("Just a moment...");
  await press(agent, "I am a person");
  expect(await asked).toMatchObject({ ok: true });
  expect(await runInPage(agent, "document.body.innerText")).toMatch(/I have read 170\d{3} characters/);

  // An unfinished draft in the front tab. The next question has to open a second tab instead of
  // writing over it.
  await act(agent, { tool: "type", target: "Ask anything", text: "Half a question" });
  const second = ask(page, { question: "And now hold it back" });
  await expect.poll(() => agent.evaluate(({ tabs }) => tabs.filter(({ url }) => url.startsWith("http://ask.test/")).length)).toBe(2);
  await expect.poll(() => runBehind(agent, written)).toContain("hold it back");
  await page.getByRole("button", { name: "Stop" }).click();
  expect(await second).toMatchObject({ ok: false, error: "It was stopped." });
  // Stopping must empty the field in the tab behind, while the draft in front stays as it was.
  await expect.poll(() => runBehind(agent, written)).toBe("");
  expect(await runInPage(agent, written)).toBe("Half a question");
});

test("two questions at once get a chat each, and one that the page fails to answer is asked anew", async ({ page, studio }) => {
  const priorContext = "The plan: sell tea to everybody";
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://ask.test/" });
  await press(agent, "Sign in as Ana");
  expect(await ask(page, { question: "Is it sound?", priorContext })).toMatchObject({ ok: true });

  // `map` starts both calls before either is awaited, so they really compete for a chat.
  const both = ["What is missing?", "Where does it stumble?"].map((question) => ask(page, { question, priorContext }));
  // On failure this compares the error's text with true, so the report shows the reason and not
  // just false.
  for (const { ok, error } of await Promise.all(both)) expect(error ?? ok).toBe(true);
  const lastQuestions: unknown[] = [];
  for (const id of await agent.evaluate(({ tabs }) => tabs.filter(({ url }) => url.startsWith("http://ask.test/c/")).map((tab) => tab.id))) {
    await agent.evaluate((browserAgent, tabId) => browserAgent.switchTab(tabId), id);
    lastQuestions.push(await runInPage(agent, "[...document.querySelectorAll('[data-message-author-role=user]')].at(-1).textContent"));
  }
  // The first conversation knows the plan already.
  expect(lastQuestions.map((question) => String(question).includes("sell tea")).toSorted()).toEqual([false, true]);
});
