import { expect, type Page } from "@playwright/test";
import { textOf } from "./docked-view.ts";
import { openDockTab } from "./open-project.ts";

const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });
const board = (page: Page) => dock(page).getByLabel(/^Preview of /);
const browserTab = (page: Page) => page.locator("docked-webview:not([aria-label^='Preview of']):not([aria-label='Your app'])");

/** Starts the app from one of its sections on the board, and opens the same page in the browser's tab. */
export async function showSection(page: Page, name: string): Promise<void> {
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "App");
  await dock(page).getByRole("list", { name: "Sections" }).getByRole("button", { name, exact: true }).click();
  await dock(page).getByRole("button", { name: "Start it" }).click();
  await expect(board(page)).toBeVisible();
  const address = await board(page).evaluate((view) => (view as HTMLElement & { getURL(): string }).getURL());
  await openDockTab(page, "Browser");
  await dock(page).getByLabel("Address or search").fill(address);
  await page.keyboard.press("Enter");
  await expect.poll(() => textOf(browserTab(page))).not.toBe("");
  await openDockTab(page, "App");
}

/** On the board or in the live page, whichever is open, and in the browser's tab. */
export async function expectShown(page: Page, text: string): Promise<void> {
  for (const view of [board(page).or(dock(page).getByLabel("Your app", { exact: true })), browserTab(page)]) {
    await expect.poll(() => textOf(view)).toContain(text);
  }
}
