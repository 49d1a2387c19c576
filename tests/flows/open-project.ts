import { expect, type Page } from "@playwright/test";

/** Takes in a folder that the owner has already. */
export async function openProject(page: Page, folder: string): Promise<void> {
  await page.getByRole("button", { name: "Projects" }).click();
  const projects = page.getByRole("dialog", { name: "Projects" });
  await projects.getByText("A folder I have").click();
  await projects.getByLabel("Folder").fill(folder);
  await projects.getByLabel("Folder").press("Enter");
  await expect(projects).toContainText("Opened");
  await page.keyboard.press("Escape");
}

export async function openDockTab(page: Page, name: string): Promise<void> {
  const tabs = page.getByRole("complementary", { name: "Dock" }).getByRole("tab");
  const tab = tabs.and(page.getByRole("tab", { name, exact: true }));
  // Behind a dialog that still closes, no tab can be found.
  await expect(tabs.first()).toBeVisible();
  if (await tab.isVisible()) return tab.click();
  await page.getByRole("button", { name: "More tabs" }).click();
  await page.getByRole("menuitem", { name, exact: true }).click();
}
