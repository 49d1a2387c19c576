import type { Page } from "@playwright/test";
import { composer, messages, send } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

const tabs = (page: Page) => page.getByRole("complementary", { name: "Dock" }).getByRole("list", { name: "Tabs" });

test("a bot works in a window of its own, in its own chat, and the studio stays as it was", async ({ page, context, studio, model }) => {
  model.say("Here is your plan.").say("The tea is fresh.");
  await studio.open(page);
  await send(page, "Plan my day");
  await expect(messages(page).getByText("Here is your plan.")).toBeVisible();

  await page.getByRole("button", { name: "Open the dock" }).click();
  await page.getByRole("textbox", { name: "Address or search" }).fill("http://shop.test/");
  await page.keyboard.press("Enter");
  await expect(tabs(page)).toContainText("Shop");

  const opens = context.waitForEvent("page");
  await composer(page).fill("Pop out Vyra Bot");
  await page.keyboard.press("Enter");
  const botWindow = await opens;
  await expect(composer(botWindow)).toBeVisible();
  await expect(botWindow.getByText("Here is your plan.")).toBeHidden();
  await expect(tabs(botWindow)).toHaveText("New tab");

  await send(botWindow, "How is the tea?");
  await expect(messages(botWindow).getByText("The tea is fresh.")).toBeVisible();
  await expect(messages(page).getByText("The tea is fresh.")).toBeHidden();

  await botWindow.getByRole("button", { name: "For later" }).click();
  await botWindow.getByLabel("A task for later").fill("Label the shelves");
  await botWindow.keyboard.press("Enter");
  await expect(botWindow.getByText("Label the shelves", { exact: true })).toBeVisible();
  await botWindow.getByRole("button", { name: "Between the bots" }).click();
  await expect(botWindow.getByText('Queued task: "Label the shelves"')).toBeVisible();

  await page.reload();
  await expect(messages(page).getByText("Here is your plan.")).toBeVisible();
});
