import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { copyProject } from "../world/projects/copy-project.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });
const button = (page: Page, name: string | RegExp) => dock(page).getByRole("button", { name });

test("the owner points at a button of his running app, gives its section a folder of its own, and merges what was done there", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  await studio.open(page);
  await page.getByRole("button", { name: "Projects" }).click();
  const projects = page.getByRole("dialog", { name: "Projects" });
  await projects.getByText("A folder I have").click();
  await projects.getByLabel("Folder").fill(folder);
  await projects.getByLabel("Folder").press("Enter");
  await expect(projects).toContainText('Opened "shop"');
  await page.keyboard.press("Escape");
  model.say(replyWith({ tool: "manage_qa_dev_server", devServerAction: "start" })).say("The shop runs.");
  await send(page, "Start the shop's development server");
  await waitForReply(page, "The shop runs.");

  await page.getByRole("button", { name: "Open the dock" }).click();
  await button(page, "More tabs").click();
  await page.getByRole("menuitem", { name: "App" }).click();
  await button(page, "Cart").click();
  const picked = dock(page).getByTitle('<button> "Pay"');
  await expect(async () => {
    if (await button(page, "Point at it").isVisible()) await button(page, "Point at it").click();
    await dock(page).getByLabel("Preview of Cart").click({ position: { x: 18, y: 78 } });
    await expect(picked).toBeVisible({ timeout: 3000 });
  }).toPass();
  model.say("It is green now.");
  await dock(page).getByRole("textbox", { name: "What should change in Cart?" }).fill("Make it green");
  await page.keyboard.press("Enter");
  await waitForReply(page, "It is green now.");
  await expect(messages(page)).toContainText("Cart: Make it green");
  expect(lastRequest(model)).toContain("Picked Live DOM Element: <button>");
  await expect(picked).toBeHidden();

  await button(page, "New worktree").click();
  await page.getByRole("menuitem", { name: "CODER-1" }).click();
  await expect(dock(page).getByText(/^Provisioned isolated worktree/)).toBeVisible();
  const worktree = (await dock(page).getByText(/^CODER-1 works in/).locator("..").getAttribute("title")) ?? "";
  const shared = "src/components/Button.tsx";
  writeFileSync(join(worktree, shared), `// Green\n${readFileSync(join(worktree, shared), "utf8")}`);
  await page.screenshot({ path: "/tmp/flow-a.png" });
  await button(page, "Verify and merge").click();
  await expect(dock(page).getByText(/HUMAN-APPROVAL-LOCK/)).toBeVisible();
  await page.screenshot({ path: "/tmp/flow-b.png" });
  expect(readFileSync(join(folder, shared), "utf8")).not.toContain("Green");
  await button(page, "Confirm Owner Merge").click();
  await expect(dock(page).getByText(/merged '.*' cleanly/i)).toBeVisible();
  expect(readFileSync(join(folder, shared), "utf8")).toContain("Green");
  await page.screenshot({ path: "/tmp/flow-c.png" });
  await expect(button(page, "New worktree")).toBeVisible();

  await button(page, "Assign to…").click();
  await page.getByRole("menuitemcheckbox", { name: "Oriwen" }).click();
  await expect(dock(page).getByText('Assigned "Cart" to Oriwen.')).toBeVisible();
  await button(page, "Archive plan").click();
  await expect(dock(page).getByText(/^Archived immutable/)).toBeVisible();
  await page.screenshot({ path: "/tmp/flow-d.png" });
});
