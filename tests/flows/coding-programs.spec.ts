/*
 * Tests how the studio works together with a coding program that takes tasks and sends reports
 * over its own connection. `makeProject` has the studio create a project and then fills it with a
 * small shop under git, so it has to run before a program connects to that folder. Some tests give
 * the program its turns in advance; others connect it through `CodingProgram.connect` and call
 * `nextTask` and `send` themselves, to choose the moment. Replies of the model are queued with
 * `model.say` ahead of the step that uses them. Results are read from the chat, the program's
 * tasks, the files and the git log.
 */
import { execFileSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import type { ReplyScript } from "../world/models/reply-script.ts";
import { CodingProgram } from "../world/coding-program.ts";
import { callHost } from "./call-host.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { connectProgram } from "./connect-program.ts";
import { findFreePort } from "./host-process.ts";
import { openDockTab } from "./open-project.ts";
import type { Studio } from "./studio.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

/**
 * The discount is read once, when the server starts, because `require` keeps the module. A page
 * that says "Today 20 % off" therefore comes from a server started after the change.
 */
const server = `const { discount } = require("./prices.js");
require("http").createServer((request, response) => {
  response.setHeader("content-type", "text/html");
  response.end("<title>Tea Shop</title><h1>Tea Shop</h1><p>Today " + discount + " % off</p>");
}).listen(process.env.PORT, () => console.log("ready"));`;

/**
 * The name and e-mail are passed along with each call, so a commit works on a machine where git
 * has none set up. A failing command throws and ends the test; otherwise its output is returned.
 */
function git(folder: string, ...args: string[]): string {
  return execFileSync("git", ["-c", "user.name=Ann", "-c", "user.email=ann@shop.test", ...args], { cwd: folder, encoding: "utf8" });
}

/** A shop with a discount of 10 %, under version control. */
function makeShop(folder: string): void {
  // The `dev` script is what makes the shop startable; the port comes from outside.
  writeFileSync(join(folder, "package.json"), JSON.stringify({ name: "tea-shop", scripts: { dev: "node server.js" } }));
  writeFileSync(join(folder, "prices.js"), "exports.discount = 10;\n");
  writeFileSync(join(folder, "server.js"), server);
  git(folder, "init", "--quiet");
  git(folder, "add", "--all");
  git(folder, "commit", "--quiet", "--message", "The shop");
}

/**
 * Waiting for the reply matters: `makeShop` writes into a folder that the studio has to have
 * created by then, under the name `tea-shop` made from "Tea Shop". The page stays open in that
 * chat, and the folder is returned for checks on disk.
 */
async function makeProject(page: Page, studio: Studio, model: ReplyScript): Promise<string> {
  model.say(replyWith({ tool: "create_coding_project", name: "Tea Shop" })).say("The project is there.");
  await studio.open(page);
  await send(page, "Make a project called Tea Shop");
  await waitForReply(page, "The project is there.");
  const folder = join(studio.projectsFolder, "tea-shop");
  makeShop(folder);
  return folder;
}

/** As the owner does it in the tab "Coding". */
test("a coding program gets a task from the chat, and the studio tests what it delivers", async ({ page, studio, model }) => {
  const folder = await makeProject(page, studio, model);
  const url = `http://localhost:${await findFreePort()}/`;
  // The one turn stands for the whole job: replace 10 by 20 in `prices.js`, then report with the
  // address to look at.
  const program = await connectProgram(page, {
    folder, turns: [{ replace: [{ file: "prices.js", old: "10", new: "20" }], report: { title: "The discount is 20 %", url } }],
  });

  // The first two replies belong to the owner's message, the other three to the program's report:
  // open the page, record the result, tell the owner.
  model.say(replyWith({ tool: "direct_zerudoravoz", title: "Raise the discount to 20 %", content: "Customers get 20 % off instead of 10 %." }))
    .say("Claude Code is at it.")
    .say(replyWith({ tool: "navigate", url }))
    .say(replyWith({ tool: "mark_bug_verified", passed: true, content: "The shop says 20 % off." }))
    .say("The discount is 20 % now, and the shop shows it.");
  await send(page, "Let the coding program raise the discount to 20 %.");
  await waitForReply(page, "The discount is 20 % now, and the shop shows it.");

  expect(program.tasks).toMatchObject([{ type: "task_directive", title: "Raise the discount to 20 %" }]);
  // Shows that the model was given the shop's real page after the change, and did not just claim
  // to have seen it.
  expect(JSON.stringify(model.requests.map(({ body }) => body))).toContain("Today 20 % off");
  // The log runs from newest to oldest. The program itself commits nothing in its turn, yet the
  // change is recorded under the title of the task.
  expect(git(folder, "log", "--format=%s").trim().split("\n")).toEqual(["Raise the discount to 20 %", "The shop"]);
  await expect(messages(page)).toContainText("The discount is 20 %");
  await program.crash();
});

test("a coding program is heard once, also when nobody was there, and gets to read a page without changing it", async ({ page, studio, model }) => {
  const folder = await makeProject(page, studio, model);
  // Connected without turns, so the test decides when the program speaks and listens.
  const program = await connectProgram(page, { folder }, CodingProgram.connect);

  // The model tries to write a file although it was only asked to read a page. The price on disk
  // must still be 10 afterwards.
  model.say(replyWith({ tool: "write_code_file", filePath: "prices.js", content: "exports.discount = 99;" })).say("The tea costs 4 €.");
  const id = await program.send({ type: "browser_task", title: "What does the tea cost?", url: "http://shop.test/" });
  // The result names the id of the request, which is how the program can tell what it answers.
  await expect.poll(() => program.nextTask()).toMatchObject({ type: "browser_task_result", inReplyToId: id, content: expect.stringContaining("The tea costs 4 €.") });
  expect(readFileSync(join(folder, "prices.js"), "utf8")).toContain("discount = 10");

  // With the studio's page gone, the message has to wait at the host until the page is opened
  // again.
  await page.goto("about:blank");
  await program.send({ type: "chat", title: "Prices", content: "Shall I delete the old prices?" });
  await studio.open(page);
  await expect(messages(page).getByText("Shall I delete the old prices?")).toBeVisible();
  await studio.restart("SIGKILL");
  // The host may still be starting, so a failed send counts as "" and is tried again until one
  // gets through. The page is not reloaded and must find its way back to the host by itself.
  await expect.poll(() => program.send({ type: "chat", title: "Prices", content: "Or keep them?" }).catch(() => "")).not.toBe("");
  await expect(messages(page).getByText("Or keep them?")).toBeVisible();
  await studio.open(page);
  // A fresh message at the end marks the point where the reopened page has caught up; counting the
  // older ones before that could miss a late duplicate.
  await program.send({ type: "chat", title: "Prices", content: "I keep them." });
  await expect(messages(page).getByText("I keep them.")).toBeVisible();
  for (const words of ["Shall I delete the old prices?", "Or keep them?"]) await expect(messages(page).getByText(words)).toHaveCount(1);
  await program.crash();
});

test("a host that is killed between task and report loses neither, and hears the report once", async ({ page, studio, model }) => {
  const folder = await makeProject(page, studio, model);
  const url = `http://localhost:${await findFreePort()}/`;
  const program = await connectProgram(page, { folder }, CodingProgram.connect);
  model.say(replyWith({ tool: "direct_zerudoravoz", title: "Raise the discount", content: "To 20 %." })).say("Claude Code is at it.");
  await send(page, "Let the coding program raise the discount to 20 %.");
  await waitForReply(page, "Claude Code is at it.");
  // The task is taken before the host dies, so the program alone cannot hand it out again: the
  // host has to remember it.
  const task = await program.nextTask();

  model.say(replyWith({ tool: "navigate", url }))
    .say(replyWith({ tool: "mark_bug_verified", passed: true, content: "The shop says 20 % off." }))
    .say("The shop shows it.");
  // The test does the program's work by hand, then reports it.
  writeFileSync(join(folder, "prices.js"), "exports.discount = 20;\n");
  // Gives "" when the host cannot be reached, so that the same call can both prove the failure and
  // be polled until it succeeds.
  const report = () => program.send({ type: "fix_ready", title: "20 % it is", url, inReplyToId: task?.id }).catch(() => "");
  // The report is tried while the host is down and has to fail there; otherwise the test would not
  // cover the gap it is about.
  await studio.restart("SIGKILL", async () => expect(await report()).toBe(""));
  // The restarted host still knows that the task is open.
  await expect(page.getByText("Claude Code is at work")).toBeVisible();
  await expect.poll(report).not.toBe("");
  // As a program does whose receipt got lost.
  await report();
  await waitForReply(page, "The shop shows it.");
  // The shop's first commit and one for the fix. A report handled twice could add another.
  expect(git(folder, "log", "--format=%s").trim().split("\n")).toHaveLength(2);

  await studio.open(page);
  await expect(messages(page).getByText("The shop shows it.")).toBeVisible();
  await page.getByRole("button", { name: "Open the dock" }).click();
  await page.getByRole("tab", { name: "Coding" }).click();
  await expect(page.getByText("Nobody is at work")).toBeVisible();
  // The report was accepted at least twice, yet it is listed once here and once in the chat.
  await expect(page.getByRole("region", { name: "Tasks and answers" }).getByText("20 % it is")).toHaveCount(1);
  await expect(messages(page).getByText("20 % it is")).toHaveCount(1);
  // A task handed out again after the restart would turn up here.
  expect(await program.nextTask()).toBeNull();
  await program.crash();
});

test("only the owner's own hand puts a project online", async ({ page, studio, model }) => {
  const folder = await makeProject(page, studio, model);
  const program = await connectProgram(page, { folder }, CodingProgram.connect);
  await openDockTab(page, "Vault");
  await send(page, "deploy to live");
  await page.getByRole("button", { name: "Confirm" }).click();

  const byItself = page.getByRole("switch", { name: "Go live by itself" });
  // A click made by script carries `isTrusted: false`, and the switch must stay off. Playwright's
  // own `click` further down goes through the browser's input and counts as a real one.
  await byItself.evaluate((element: HTMLElement) => element.click());
  await expect(page.getByText(/requires a physical mouse click/)).toBeVisible();
  await expect(byItself).not.toBeChecked();
  await byItself.click();
  await expect(byItself).toBeChecked();

  // Gives the check something to find: `ghp_` and 24 characters, written after the last commit.
  writeFileSync(join(folder, "keys.js"), `exports.key = "ghp_${"a1".repeat(12)}";\n`);
  await page.getByRole("button", { name: "Push Live Now" }).click();
  await expect(page.getByRole("dialog")).toContainText("found something against it: keys and passwords.");
  // Nothing has reached the program yet, neither from the chat message with its "Confirm" nor from
  // the first button. Only the answer in the dialog sends the order.
  expect(await program.nextTask()).toBeNull();
  await page.getByRole("button", { name: "Push live", exact: true }).click();
  // The program is told of the finding as well, although the owner went on in spite of it.
  await expect.poll(() => program.nextTask()).toMatchObject({ type: "deploy_to_live", content: expect.stringContaining("keys and passwords") });
  // A git ref with this name remains in the project as a mark of the state before the order.
  expect(git(folder, "for-each-ref")).toContain("before-going-live");
  await program.crash();
});

test("a coding program reads what reviewers say of a plan, builds it when the owner says so, and calls him from the sidebar", async ({ page, studio, model, models }) => {
  const folder = await makeProject(page, studio, model);
  // The settings are changed in storage behind the running page, so they take effect with the
  // reload below. The reviewer's address is that of the test's own model server, which is why
  // `model.say` can also script the review.
  await page.evaluate(([baseUrl, prefs]) => {
    const settings = JSON.parse(localStorage["vyra_bot_settings_v1"]);
    settings.providers.groq = { apiKey: "sk-test-0123456789", baseUrl, defaultModel: "gpt-5.4" };
    localStorage["vyra_bot_settings_v1"] = JSON.stringify(settings);
    localStorage["daravor_council_prefs_v1"] = prefs;
  }, [`${models.addresses.openai}/v1`, JSON.stringify({
    mode: "single", selectedTargetIds: ["byok:groq"], targetRoleLenses: {}, targetThinkingLevels: {}, autoSendToIde: true,
    lanOllamaUrl: "", lanOllamaModel: "", selfHostedUrl: "", selfHostedModel: "",
  })] as const);
  await page.reload();
  const program = await connectProgram(page, { folder }, CodingProgram.connect);
  model.say('Here it is.\n<vyra_plan title="Discounts"># Discounts\n\n## Prices\n\n- [ ] Raise the discount to 20 %\n</vyra_plan>');
  await send(page, "Make a plan for the discounts");
  await waitForReply(page, "Here it is.");

  const finding = { severity: "high", section_ref: "Prices", trap: "Old orders get it too", concrete_fix: "Only new ones." };
  // The reviewer has to answer in JSON; its `trap` text is what the "Reviews" tab shows later.
  model.say(JSON.stringify({ verdict: "WARNINGS", readiness_score: 70, summary: "Mind the orders.", findings: [finding] }));
  await messages(page).getByRole("button", { name: /^Review/ }).click();
  // With `autoSendToIde` on, the review goes to the program without another click. The wording
  // must make clear that it is to read and not to build.
  await expect.poll(() => program.nextTask()).toMatchObject({ type: "ask_zerudoravoz", content: expect.stringMatching(/REVIEW ONLY, DO NOT BUILD\] Read \.daravor\/reviews\/handoff_/) });
  await page.getByRole("tab", { name: "Reviews" }).click();
  await expect(page.getByRole("region", { name: "Review of Discounts" })).toContainText("Old orders get it too");

  await page.getByRole("tab", { name: "Plans" }).click();
  model.say("{}", { to: "User prompt:" }).say("Claude Code has the plan now.");
  await page.getByRole("button", { name: "Let Claude Code build it" }).click();
  // Now the order to build arrives, with the plan's own list item in it and not just its title.
  await expect.poll(() => program.nextTask()).toMatchObject({
    type: "task_directive", title: "Approved Blueprint v1: Discounts", content: expect.stringContaining("- [ ] Raise the discount to 20 %"),
  });
  await waitForReply(page, "Claude Code has the plan now.");
  expect(lastRequest(model)).toContain("stand by for its fix_ready signal");
  // While the program is at work, the same plan cannot be handed over a second time.
  await expect(page.getByRole("button", { name: "Claude Code is at work" })).toBeDisabled();

  await program.send({ type: "chat", title: "Prices", content: "Shall old orders get it too?" });
  const inSidebar = page.getByRole("list", { name: "Coding programs" }).getByRole("button");
  await expect(inSidebar).toContainText("🔔 Ready");
  // Opening the conversation counts as having read it, so the bell gives way to the plain
  // connection state.
  await inSidebar.click();
  await expect(page.getByText("To Claude Code")).toBeVisible();
  await expect(inSidebar).toContainText("MCP connected");

  await inSidebar.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Talk hands-free" }).click();
  // The order comes from the menu but reaches the program as the user's own words.
  await expect.poll(() => program.nextTask()).toMatchObject({ sender: "user", content: expect.stringContaining("listening loop using next_task") });
  await program.crash();
});

test("the owner talks to a coding program, hears it in its own voice, and answers its question with a click", async ({ page, studio, model }) => {
  const spoken: string[] = [];
  // Has to be set up before the studio is opened: the page reports a socket when it is created,
  // and a later listener would miss it. A payload may be text or bytes, hence `String`.
  page.on("websocket", (socket) => socket.on("framesent", ({ payload }) => {
    if (String(payload).includes("kokoroNativeSynthesize")) spoken.push(String(payload));
  }));
  const folder = await makeProject(page, studio, model);
  await callHost(page, "speechModelDownload", "kokoro-q8");
  // One turn for each message the owner sends below: the question, the clicked choice and the
  // thanks.
  const program = await connectProgram(page, {
    folder, turns: [
      { report: { type: "zerudoravoz_reply", title: "The cart", content: "The cart is nearly done. See `cart.js`.", choices: ["Keep the old prices", "Delete them"] } },
      { report: { type: "zerudoravoz_reply", title: "Prices", content: "They stay." } },
      { report: { type: "zerudoravoz_reply", title: "You are welcome." } },
    ],
  });

  await page.getByRole("button", { name: "Add files and more" }).click();
  await page.getByRole("menuitem", { name: "Send messages to" }).click();
  await page.getByRole("menuitemcheckbox", { name: "Claude Code" }).click();
  await expect(page.getByText("To Claude Code")).toBeVisible();
  // Noted here and compared further down: talk with the program must not cost the model a single
  // request.
  const asked = model.requests.length;
  await send(page, "How far is the cart?");
  await expect(messages(page).getByText("The cart is nearly done.")).toBeVisible();
  await expect(messages(page).getByText("How far is the cart?")).toHaveCount(1);
  expect(program.tasks).toMatchObject([{ sender: "user", title: "How far is the cart?" }]);
  // The spoken request names the voice along with the text, so one entry proves both.
  await expect.poll(() => spoken.find((request) => request.includes("The cart is nearly done."))).toContain("bf_emma");

  await page.getByRole("button", { name: "Keep the old prices" }).click();
  await expect(messages(page).getByText("They stay.")).toBeVisible();
  // An answered question takes its other choices away, so it cannot be answered twice.
  await expect(page.getByRole("button", { name: "Delete them" })).toBeHidden();
  // The label of the button is sent as if the owner had typed it.
  expect(program.tasks[1]).toMatchObject({ title: "Keep the old prices" });
  expect(model.requests).toHaveLength(asked);

  // Waiting begins before the click, since a window that opens quickly could otherwise be missed.
  const popup = page.waitForEvent("popup");
  await page.getByRole("button", { name: "More for Claude Code" }).click();
  await page.getByRole("menuitem", { name: "Open in its own window" }).click();
  const ownWindow = await popup;
  await expect(ownWindow.getByText("They stay.")).toBeVisible();
  await ownWindow.getByRole("textbox", { name: "Message to Claude Code" }).fill("Thank you");
  await ownWindow.getByRole("button", { name: "Send" }).click();
  await expect(ownWindow.getByText("You are welcome.")).toBeVisible();
  // Both windows show one conversation: what is written in the small one appears in the chat too.
  await expect(messages(page).getByText("Thank you")).toBeVisible();
  await page.reload();
  // Whom the messages go to survives a reload.
  await expect(page.getByText("To Claude Code", { exact: true })).toBeVisible();
  await program.crash();
});

test("while a coding program is at what the owner wrote to it, the studio leaves the project's files alone", async ({ page, studio, model }) => {
  const folder = await makeProject(page, studio, model);
  const program = await connectProgram(page, { folder }, CodingProgram.connect);
  await page.getByRole("button", { name: "Talk to Claude Code" }).click();
  // The program starts to listen before the message is sent; the promise is awaited afterwards.
  const taken = program.nextTask();
  await send(page, "Raise the discount to 20 %");
  const words = await taken;
  await expect(page.getByText("Claude Code is at work")).toBeVisible();

  // The next message must go to the model again, or it would land with the program.
  await page.getByRole("button", { name: "Send to whoever fits best" }).click();
  model.say(replyWith({ tool: "write_code_file", filePath: "sale.js", content: "exports.discount = 99;" })).say("Claude Code has the shop.");
  await send(page, "Write a discount of 99 % into a new file, sale.js");
  await waitForReply(page, "Claude Code has the shop.");
  // The model learns why its write was turned down, and can tell the owner instead of trying on.
  expect(lastRequest(model)).toContain("Claude Code is at work on the project's files");
  expect(existsSync(join(folder, "sale.js"))).toBe(false);

  // The answer names the message it belongs to, and with it the program's work is over and the
  // files are free again.
  await program.send({ type: "zerudoravoz_reply", title: "It is 20 %.", inReplyToId: words?.id ?? "" });
  await expect(page.getByText("Nobody is at work")).toBeVisible();
  await program.crash();
});
