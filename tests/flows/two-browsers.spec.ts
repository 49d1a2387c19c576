/*
 * Checks that two browsers on one studio share projects, plans, ideas and topics, and that a
 * coding program's task is done by one of them alone. The second browser gets a copy of the first
 * one's settings but storage of its own, so whatever else it shows has come through the studio.
 * The tests let both sides change the same thing in turn and then look for both changes, which a
 * write from an outdated copy would have lost.
 */
import type { Browser, Locator, Page } from "@playwright/test";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { CodingProgram } from "../world/coding-program.ts";
import { composer, messages, send, waitForReply } from "./chat-screen.ts";
import { connectProgram } from "./connect-program.ts";
import { openDockTab } from "./open-project.ts";
import type { Studio } from "./studio.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

/** Another browser of the owner, on the same studio. */
async function openOtherBrowser(browser: Browser, studio: Studio, first: Page): Promise<Page> {
  const readSettings = () => first.evaluate(() => localStorage["vyra_bot_settings_v1"] as string);
  // The key stands there only since it opened: as an owner's, it is in the vault before he uses another browser.
  await expect.poll(readSettings).not.toContain("sk-test");
  // Read only after the wait above, so the copy for the other browser holds no key.
  const settings = await readSettings();
  // Each start lets one more browser in.
  await studio.restart();
  // A new context has its own storage and cookies; a second page in the first context would merely
  // be another window.
  const other = await (await browser.newContext()).newPage();
  // The init script runs again on every load, so ??= keeps it from overwriting settings that this
  // browser has changed since.
  await other.addInitScript((stored) => void (localStorage["vyra_bot_settings_v1"] ??= stored), settings);
  await studio.open(other);
  await expect(composer(other)).toBeVisible();
  return other;
}

const projects = (page: Page) => page.getByRole("dialog", { name: "Projects" });

async function openProjects(page: Page): Promise<void> {
  // The button carries the open project's name, so Tea Shop must already be the current project in
  // this window.
  await page.getByRole("button", { name: "Switch Project: Tea Shop" }).click();
  await page.getByRole("menuitem", { name: "All projects…" }).click();
}

test("two browsers have the same projects, and neither undoes what the other does", async ({ browser, page, studio, model }) => {
  // One reply holds two steps, the project and then its plan, so the plan has a project to belong
  // to.
  model
    .say(replyWith({ tool: "create_coding_project", name: "Tea Shop" }, { tool: "compile_three_plans", milestones: ["Cart", "Checkout", "Delivery"] }))
    .say("The plan stands.");
  await studio.open(page);
  // The second browser is open before the project exists, so it must learn of the project and the
  // chat while running, not from loading.
  const other = await openOtherBrowser(browser, studio, page);
  await send(page, "Create a new app project Tea Shop, and plan it");
  await waitForReply(page, "The plan stands.");
  await expect(messages(other).getByText("The plan stands.")).toBeVisible();

  // With a new chat the second browser works beside the first one, on the same plan.
  await other.getByRole("button", { name: "New chat" }).first().click();
  // Cart is ticked in one browser and then Delivery in the other. If the second wrote back a plan
  // it had read earlier, the tick at Cart would vanish.
  for (const [window, milestone] of [[page, "Cart"], [other, "Delivery"]] as const) {
    model.say(replyWith({ tool: "set_task_checklist", stepId: milestone, status: "done" })).say(`${milestone} is ticked.`);
    await send(window, `The ${milestone} works, tick it off`);
    await waitForReply(window, `${milestone} is ticked.`);
  }
  const plan = () => readFileSync(join(studio.projectsFolder, "tea-shop", "MASTER_PLAN.md"), "utf8");
  // [^]* matches across line breaks. Checkout must stay open between the two ticked milestones.
  expect(plan()).toMatch(/\n- \[x\] Cart[^]*\n- \[ \] Checkout[^]*\n- \[x\] Delivery/);

  const ideas = [];
  for (const window of [page, other]) {
    await window.getByRole("button", { name: "Open the dock" }).click();
    await openDockTab(window, "App");
    await window.getByRole("tab", { name: "Ideas" }).click();
    // A locator is looked up only when it is used, so it can be made here before there is an idea
    // called "Gift wrap".
    ideas.push(window.getByRole("list", { name: "Ideas" }).getByRole("listitem").filter({ hasText: "Gift wrap" }));
  }
  const [idea, sameIdea] = ideas as [Locator, Locator];
  await page.getByRole("textbox", { name: "Idea" }).fill("Gift wrap");
  // A screenshot is a ready PNG, so no picture file has to be kept for the test.
  await page.getByRole("complementary", { name: "Dock" }).locator("input[type=file]").setInputFiles({ name: "cart.png", mimeType: "image/png", buffer: await page.screenshot() });
  await expect(page.getByRole("img", { name: "Picture of the idea" })).toBeVisible();
  await page.getByRole("button", { name: "Keep it" }).click();
  // The second browser marks the idea while the first one draws on it. Both changes belong to the
  // same idea, and each must survive the other.
  await sameIdea.getByRole("button", { name: "Important" }).click();
  // Pressing at 20, 20 and letting go at 90, 60 draws one line on the picture. With force the
  // hover skips the checks for whether something covers it.
  await idea.getByRole("img", { name: "Gift wrap" }).hover({ position: { x: 20, y: 20 }, force: true });
  await page.mouse.down();
  await idea.getByRole("img", { name: "Gift wrap" }).hover({ position: { x: 90, y: 60 }, force: true });
  await page.mouse.up();
  for (const shown of ideas) {
    await expect(shown.getByRole("button", { name: "Important" })).toHaveAttribute("aria-pressed", "true");
    await expect(shown.getByRole("button", { name: "Take back the last line" })).toBeVisible();
  }

  // Each browser adds one topic to the same project; afterwards both lists must hold both.
  for (const [window, topic] of [[page, "Pricing"], [other, "Opening hours"]] as const) {
    await openProjects(window);
    await projects(window).getByRole("button", { name: "Chats" }).click();
    await window.getByRole("menuitem", { name: "New topic…" }).click();
    await window.getByLabel("Topic").fill(topic);
    await window.getByLabel("Topic").press("Enter");
    await expect(projects(window)).toBeHidden();
  }
  for (const window of [page, other]) {
    await openProjects(window);
    await projects(window).getByRole("button", { name: "Chats" }).click();
    for (const topic of ["Pricing", "Opening hours"]) await expect(window.getByRole("menuitem", { name: topic })).toBeVisible();
  }
});

test("what a coding program asks is done in one browser, and the next one goes on when that is closed", async ({ browser, page, studio, model }) => {
  model.say(replyWith({ tool: "create_coding_project", name: "Tea Shop" })).say("The project is there.");
  await studio.open(page);
  const other = await openOtherBrowser(browser, studio, page);
  await send(page, "Make a project called Tea Shop");
  await waitForReply(page, "The project is there.");
  // The program is connected through the first browser, yet it has to be served after that one is
  // closed.
  const program = await connectProgram(page, { folder: join(studio.projectsFolder, "tea-shop") }, CodingProgram.connect);
  // Queues the model's answer, sends the task and waits until the result comes back to the
  // program.
  const ask = async (title: string, answer: string) => {
    model.say(answer);
    await program.send({ type: "browser_task", title, url: "http://shop.test/" });
    await expect.poll(() => program.nextTask()).toMatchObject({ type: "browser_task_result", content: expect.stringContaining(answer) });
    // With two browsers open, each might take up the task. An empty queue after the first result
    // shows that it was answered once.
    expect(await program.nextTask()).toBeNull();
    await expect(messages(other).getByText(answer)).toBeVisible();
  };
  await ask("What does the tea cost?", "The tea costs 4 €.");
  // From here on only the second browser is left to do the next task.
  await page.close();
  await ask("And the cups?", "A cup costs 9 €.");
  await program.crash();
});
