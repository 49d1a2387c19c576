import { join } from "node:path";
import type { Page } from "@playwright/test";
import { copyProject } from "../world/projects/copy-project.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });

test("the owner chooses a section on the board, points at a button in its preview and says what should change", async ({ page, studio, model }) => {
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
  await dock(page).getByRole("button", { name: "More tabs" }).click();
  await page.getByRole("menuitem", { name: "App" }).click();
  await page.screenshot({ path: "/tmp/flow-1.png" });
  await dock(page).getByRole("button", { name: "Cart" }).click();
  const preview = dock(page).getByLabel("Preview of Cart");
  await expect(preview).toBeVisible();
  for (let i = 0; i < 10; i++) { await page.waitForTimeout(3000); await page.screenshot({ path: `/tmp/flow-${i}.png` }); }
});
