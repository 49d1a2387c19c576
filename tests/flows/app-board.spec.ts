import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { copyProject } from "../world/projects/copy-project.ts";
import { messages, waitForReply } from "./chat-screen.ts";
import { clickIn, runIn, textOf } from "./docked-view.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });
const button = (page: Page, name: string | RegExp) => dock(page).getByRole("button", { name });

test("the owner points at a button of his running app, gives its section a folder of its own, and merges what was done there", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  await button(page, "Cart").click();
  await button(page, "Start it").click();
  const preview = dock(page).getByLabel("Preview of Cart");
  await expect.poll(() => textOf(preview)).toContain("Pay");
  await button(page, "Point at it").click();
  await expect.poll(() => runIn(preview, 'document.querySelector("#__vyra_pick_hl") !== null')).toBe(true);
  await clickIn(preview, ".button");
  const picked = dock(page).getByTitle('<button.button> "Pay"');
  await expect(picked).toBeVisible();
  expect(await textOf(preview)).not.toContain("Thank you!");
  model.say("It is green now.");
  await dock(page).getByRole("textbox", { name: "What should change in Cart?" }).fill("Make it green");
  await page.keyboard.press("Enter");
  await waitForReply(page, "It is green now.");
  await expect(messages(page)).toContainText("Cart: Make it green");
  expect(lastRequest(model)).toContain("Picked Live DOM Element: <button.button>");
  await expect(picked).toBeHidden();

  await button(page, "New worktree").click();
  await page.getByRole("menuitem", { name: "CODER-1" }).click();
  await expect(dock(page).getByText(/^Provisioned isolated worktree/)).toBeVisible();
  const worktree = (await dock(page).getByText(/^Its work goes to the branch/).locator("..").getAttribute("title")) ?? "";
  const shared = "src/components/Button.tsx";
  writeFileSync(join(worktree, shared), `// Green\n${readFileSync(join(worktree, shared), "utf8")}`);
  await button(page, "Verify and merge").click();
  await expect(dock(page).getByText(/HUMAN-APPROVAL-LOCK/)).toBeVisible();
  expect(readFileSync(join(folder, shared), "utf8")).not.toContain("Green");
  await button(page, "Confirm Owner Merge").click();
  // It checks the types of the whole project first.
  await expect(dock(page).getByText(/merged '.*' cleanly/i)).toBeVisible({ timeout: 90_000 });
  expect(readFileSync(join(folder, shared), "utf8")).toContain("Green");
  await expect(button(page, "New worktree")).toBeVisible();

  await button(page, "Assign to…").click();
  await page.getByRole("menuitemcheckbox", { name: "Oriwen" }).click();
  await expect(dock(page).getByText('Assigned "Cart" to Oriwen.')).toBeVisible();
  await button(page, "Archive plan").click();
  await expect(dock(page).getByText(/^Archived immutable/)).toBeVisible();
  await expect.poll(() => textOf(preview)).toContain("Pay");

  await button(page, "Home").hover();
  await page.mouse.down();
  await page.mouse.move(1000, 400, { steps: 3 });
  await dock(page).getByText("Vyra Bot (Orsela)", { exact: true }).hover();
  await page.mouse.up();
  await expect(dock(page).getByText('Assigned "Home" to Vyra Bot (Orsela) (⚡ Parallel Git Worktree auto-enabled).')).toBeVisible();
});
