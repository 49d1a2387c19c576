/*
 * Drives the studio's command center in a real browser and checks results both on screen and on
 * disk. Each test works on a project folder of its own under studio.projectsFolder, so it can
 * change files and commit freely. The first test stays in the dock and goes from assigning
 * sections to writing plans, and the steps on one plan lean on the file state that the steps
 * before have left. The second opens the center as a separate window, where going back touches the
 * working tree and a request typed there ends up in the main window's chat.
 */
import { execFileSync } from "node:child_process";
import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { copyProject } from "../world/projects/copy-project.ts";
import { messages, waitForReply } from "./chat-screen.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

/**
 * A locator searches the page anew at each use, so one taken here stays good while the dock
 * redraws itself.
 */
const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });

test("the owner gives a section to a bot, has the missing plans written, and saves one that has changed meanwhile", async ({ page, studio }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "Workbench");
  const center = dock(page);
  await center.getByRole("list", { name: "Sections" }).getByRole("button", { name: "Cart" }).click();
  await center.getByRole("button", { name: "Assign to…" }).click();
  await page.getByRole("menuitemcheckbox", { name: "Oriwen" }).click();
  await expect(center.getByText('Assigned "Cart" to Oriwen.')).toBeVisible();
  // The button's name holds the count, so finding it also proves that the assignment was counted.
  await center.getByRole("button", { name: "Oriwen, 1 assigned" }).click();
  // Without exact, "Cart" would match any button whose name merely contains the word.
  await center.getByRole("button", { name: "Cart", exact: true }).click();
  await expect(center.getByRole("region", { name: "Cart" })).toContainText("sub-views · Route /cart");
  await center.getByRole("button", { name: "Map", exact: true }).click();

  await center.getByRole("radio", { name: "Pages" }).click();
  // Dragging is the second way to assign. Only the start of the bot's button name is fixed here,
  // since more may follow it.
  await center.getByRole("list", { name: "Sections" }).getByRole("button", { name: "Home" }).dragTo(center.getByRole("button", { name: /^Vyra Bot/ }));
  await expect(center.getByText(/^Assigned "Home" to Vyra Bot \(Orsela\) \(⚡ Parallel Git Worktree auto-enabled: .+\)\.$/)).toBeVisible();

  await center.getByRole("radio", { name: "Four plans" }).click();
  await center.getByRole("button", { name: "Write them" }).click();
  // The count is 3 although the view speaks of four plans: only missing ones are written.
  await expect(center.getByText("Vid Ovir initialized 3 missing Master Plan file(s) with DLP protection.")).toBeVisible();
  expect(readFileSync(join(folder, "TRUTH_PLAN.md"), "utf8")).toContain("## Authoritative Scope");
  await center.getByRole("tab", { name: "Truth" }).click();
  const plan = center.getByRole("textbox", { name: "TRUTH_PLAN.md" });
  // This draft is not saved yet. The test leaves the plans and lets the file grow in the meantime,
  // so the draft has to be older than the change on disk for the conflict to arise.
  await plan.fill("Prices are in cents.");
  await center.getByRole("radio", { name: "App" }).click();
  await center.getByRole("radio", { name: "Four plans" }).click();
  appendFileSync(join(folder, "TRUTH_PLAN.md"), "Written by the agent.\n");
  await center.getByRole("tab", { name: "Truth" }).click();
  // The field has to show the owner's draft and not the newer file, with the warning beside it.
  // Neither text may be dropped before he chooses.
  await expect(plan).toHaveValue("Prices are in cents.");
  await expect(center.getByText("This plan has changed on disk since you began.")).toBeVisible();
  await center.getByRole("button", { name: "Replace it with mine" }).click();
  await expect(center.getByText("Saved TRUTH_PLAN.md.")).toBeVisible();
  // toBe compares the whole file, so both the generated text and the appended line must be gone.
  expect(readFileSync(join(folder, "TRUTH_PLAN.md"), "utf8")).toBe("Prices are in cents.");

  const theme = join(folder, "THEME_GUIDE_PLAN.md");
  // Written before the tab is opened, so that the field loads this text and "Take it back" has a
  // known state to return to.
  writeFileSync(theme, "Warm colours.");
  await center.getByRole("tab", { name: "Theme" }).click();
  await expect(center.getByRole("textbox", { name: "THEME_GUIDE_PLAN.md" })).toHaveValue("Warm colours.");
  await center.getByRole("button", { name: "Take it from the styles" }).click();
  await expect(center.getByText(/^Extracted THEME_GUIDE_PLAN.md from 1 style file/)).toBeVisible();
  await center.getByRole("button", { name: "Take it back" }).click();
  // No message is awaited after the click, so the file is polled until the old text is back.
  await expect.poll(() => readFileSync(theme, "utf8")).toBe("Warm colours.");
});

test("one section goes back to an older state while all else stays, and a window of its own speaks to the chat for the owner", async ({ page, context, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  // The identity is passed with each call, so the commit works on a machine where git has no user
  // set up.
  const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=Owner", "-c", "user.email=owner@tea.test", ...args], { cwd: folder, encoding: "utf8" });
  const [cart, home] = ["src/pages/CartPage.tsx", "src/pages/Home.tsx"].map((file) => join(folder, file)) as [string, string];
  // Has to be read before the loop below puts "// Newer" on top, as it is the state to go back to.
  const cartBefore = readFileSync(cart, "utf8");
  for (const file of [cart, home]) writeFileSync(file, `// Newer\n${readFileSync(file, "utf8")}`);
  // Both pages change in one commit. That leaves the tracked files clean, so a later status shows
  // what the studio itself has changed, and Home can prove that it was left alone.
  git("commit", "--quiet", "--all", "-m", "Newer");
  await studio.open(page);
  await openProject(page, folder);

  // The wait starts before the click; begun afterwards, it could miss a window that opens at once.
  const opened = context.waitForEvent("page");
  await page.getByRole("button", { name: "Go to" }).click();
  await page.getByRole("menuitem", { name: "Command center in its own window" }).click();
  const center = await opened;
  await center.getByRole("list", { name: "Sections" }).getByRole("button", { name: "Cart" }).click();
  await center.getByRole("radio", { name: "Take back" }).click();
  await center.getByRole("button", { name: "Show what would change" }).click();
  await expect(center.getByText("src/pages/CartPage.tsx")).toBeVisible();
  await center.getByRole("button", { name: "Take Cart back" }).click();
  await expect(center.getByText(/^Rewound 1 exclusive file\(s\) for "Cart"/)).toBeVisible();
  expect(readFileSync(cart, "utf8")).toBe(cartBefore);
  // The blank before M means changed but not staged. A single line shows that Home.tsx kept its
  // newer text and that no commit was made of the change.
  expect(git("status", "--short")).toBe(" M src/pages/CartPage.tsx\n");

  model.say("It is green now.");
  await center.getByRole("textbox", { name: "What should change in Cart?" }).fill("Make it green");
  await center.keyboard.press("Enter");
  // The request is typed in the separate window, but the answer is awaited in the main one, which
  // holds the chat.
  await waitForReply(page, "It is green now.");
  await expect(messages(page)).toContainText("Cart: Make it green");
  expect(lastRequest(model)).toContain("Owner Request: Make it green");
});
