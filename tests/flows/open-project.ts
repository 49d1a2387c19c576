/*
 * Steps that flow tests share for opening a project folder and a dock tab. openProject finds its
 * way to the projects dialog and leaves the rest to openFolder, which returns once that dialog is
 * hidden.
 */
import { expect, type Page } from "@playwright/test";

/** Takes in a folder that the owner has already. */
export async function openProject(page: Page, folder: string): Promise<void> {
  const projects = page.getByRole("dialog", { name: "Projects" });
  const first = page.getByRole("button", { name: "Projects" });
  const others = page.getByRole("button", { name: /^Switch Project/ });
  // isVisible answers at once without waiting, so one of the two buttons must be there before the
  // branch asks which.
  await expect(first.or(others)).toBeVisible();
  if (await first.isVisible()) await first.click();
  else {
    await others.click();
    await page.getByRole("menuitem", { name: "All projects…" }).click();
    await projects.getByRole("button", { name: "New project" }).click();
  }
  await openFolder(page, folder);
}

/** In the dialog of the projects, which it closes. */
export async function openFolder(page: Page, folder: string): Promise<void> {
  const projects = page.getByRole("dialog", { name: "Projects" });
  await projects.getByText("A folder I have").click();
  await projects.getByLabel("Folder").fill(folder);
  await projects.getByLabel("Folder").press("Enter");
  await expect(projects).toBeHidden();
}

export async function openDockTab(page: Page, name: string): Promise<void> {
  const tabs = page.getByRole("complementary", { name: "Dock" }).getByRole("tab");
  const tab = tabs.and(page.getByRole("tab", { name, exact: true }));
  // Behind a dialog that still closes, no tab can be found.
  await expect(tabs.first()).toBeVisible();
  // A tab that the row doesn't show is picked from the "More tabs" menu instead. The exact name
  // keeps a longer name that contains it from matching.
  if (await tab.isVisible()) return tab.click();
  await page.getByRole("button", { name: "More tabs" }).click();
  await page.getByRole("menuitem", { name, exact: true }).click();
}
