import { execFileSync } from "node:child_process";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { copyProject } from "../world/projects/copy-project.ts";
import { composer, waitForReply } from "./chat-screen.ts";
import { clickIn, runIn, textOf } from "./docked-view.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("the owner points at a button of his running app, says what should change, and exactly that changes", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  const git = (...args: string[]) => execFileSync("git", args, { cwd: folder, encoding: "utf8" });
  await studio.open(page);
  await openProject(page, folder);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  await page.getByRole("tab", { name: "Live page" }).click();
  await page.getByRole("button", { name: "Start the app" }).click();
  const app = page.getByLabel("Your app", { exact: true });
  await expect.poll(() => textOf(app)).toContain("Cart");
  await page.getByLabel("Path in your app").fill("/cart");
  await page.keyboard.press("Enter");
  await expect.poll(() => textOf(app)).toContain("Pay");

  const pick = page.getByRole("button", { name: "Pick" });
  await pick.click();
  await expect(pick).toHaveAttribute("aria-pressed", "true");
  await page.keyboard.press("Escape");
  await expect(page.getByText("Element picker cancelled.")).toBeVisible();
  await pick.click();
  await page.screenshot({ path: "/tmp/live-try/4.png" });
  await clickIn(app, ".button");
  await expect(page.getByText("Resolved <button> → src/components/Button.tsx (Tier 1)")).toBeVisible();
  expect(await textOf(app)).not.toContain("Thank you!");
  const chip = page.getByRole("main").getByText('"Pay" in Button.tsx:3');
  await expect(chip).toBeVisible();
  await page.screenshot({ path: "/tmp/live-try/5.png" });

  const edit = { tool: "apply_surgical_edit", filePath: "src/components/Button.tsx", searchBlock: 'className="button"', replaceBlock: 'className="button" style={{ background: "green" }}' };
  model.say(replyWith(edit)).say("It is green now.");
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type("make it green");
  await page.keyboard.press("Enter");
  await waitForReply(page, "It is green now.");
  expect(JSON.stringify(model.requests[0]?.body)).toContain("(Button @ src/components/Button.tsx:3, Tier 1)");
  await expect.poll(() => runIn(app, 'getComputedStyle(document.querySelector(".button")).backgroundColor')).toBe("rgb(0, 128, 0)");
  await page.screenshot({ path: "/tmp/live-try/6.png" });
  expect(git("status", "--short")).toBe(" M src/components/Button.tsx\n");

  await page.getByRole("button", { name: /^Point at nothing/ }).click();
  await expect(chip).toBeHidden();
});

async function openProject(page: Page, folder: string): Promise<void> {
  await page.getByRole("button", { name: "Projects" }).click();
  const projects = page.getByRole("dialog", { name: "Projects" });
  await projects.getByText("A folder I have").click();
  await projects.getByLabel("Folder").fill(folder);
  await projects.getByLabel("Folder").press("Enter");
  await expect(projects).toContainText("Opened");
  await page.keyboard.press("Escape");
}

async function openDockTab(page: Page, name: string): Promise<void> {
  const tab = page.getByRole("complementary", { name: "Dock" }).getByRole("tab", { name, exact: true });
  if (await tab.isVisible()) return tab.click();
  await page.getByRole("button", { name: "More tabs" }).click();
  await page.getByRole("menuitem", { name, exact: true }).click();
}
