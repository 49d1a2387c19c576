import type { Page } from "@playwright/test";
import { callHost } from "./call-host.ts";
import { messages, scrollUpTo } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

const noModel = { provider: "", model: "", botId: "vyra_cofounder" };

test("by keyboard alone a conversation is found, renamed, deleted and brought back with its archive", async ({ page, studio }) => {
  const message = (number: number) => ({ id: `m${number}`, role: "user", content: `Lemon tea ${number}. ${"And so on. ".repeat(300)}`, timestamp: number });
  await studio.open(page);
  await callHost(page, "chatArchiveSaveSessions", [
    { ...noModel, id: "plan", title: "Plan", createdAt: 2, updatedAt: 2, messages: [{ ...message(0), content: "Nothing" }] },
    { ...noModel, id: "shop", title: "Shop", createdAt: 1, updatedAt: 1, messages: [8, 9, 10, 11].map(message) },
  ]);
  await callHost(page, "chatColdAppend", { sessionId: "shop", messages: [1, 2, 3].map(message), capsules: [] });
  await page.reload();
  await expect(entry(page, "Plan")).toBeVisible();

  await page.keyboard.press("Control+k");
  await page.keyboard.type("tea lemon 8");
  await expect(page.getByText("Match: “Lemon tea 8.")).toBeVisible();
  await page.keyboard.press("Enter");
  await expect(messages(page).getByText("Lemon tea 8.")).toBeInViewport();
  await page.keyboard.press("Control+k");
  await page.keyboard.press("Control+a");
  await page.keyboard.type("lemon tea 2");
  await expect(page.getByText("Match: “Lemon tea 2.")).toBeVisible();
  await page.keyboard.press("Enter");
  await expect(messages(page).getByText("Lemon tea 2.")).toBeInViewport();
  await page.keyboard.press("Control+k");
  await page.keyboard.press("Escape");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("End");
  await expect(entry(page, "Shop")).toBeFocused();
  await page.keyboard.press("F2");
  await page.keyboard.type("Tea shop");
  await page.keyboard.press("Enter");
  await expect(entry(page, "Tea shop")).toBeFocused();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Tab");
  await expect(page.getByRole("button", { name: "Delete" })).toBeFocused();
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Shift+Tab");
  await expect(entry(page, "Tea shop")).toBeFocused();

  await page.keyboard.press("Delete");
  await expect(entry(page, "Tea shop")).toBeHidden();
  await expect(entry(page, "Plan")).toBeFocused();
  // Long enough for the archive to hear of it.
  await page.waitForTimeout(1000);
  await page.keyboard.press("Control+z");
  await expect(messages(page).getByText("Lemon tea 11.")).toBeVisible();
  await page.reload();
  await messages(page).hover();
  await scrollUpTo(page, "Lemon tea 1.");

  await entry(page, "Tea shop").hover();
  await page.getByRole("button", { name: "Delete" }).click();
  await expect(page.getByText("Deleted “Tea shop”")).toBeVisible();
  await page.reload();
  await expect(entry(page, "Plan")).toBeVisible();
  await expect(entry(page, "Tea shop")).toBeHidden();
});

test("on a phone a bot is chosen, answers, and the conversations are a touch away", async ({ page, studio, model }) => {
  model.say("I am on it.");
  await page.setViewportSize({ width: 390, height: 844 });
  await studio.open(page);
  await page.getByRole("textbox", { name: "Message to Oriwen" }).fill("Estimate the roof");
  await page.getByRole("button", { name: "Bots", exact: true }).click();
  await expect.poll(() => countBlankFaces(page)).toBe(0);
  await page.getByRole("combobox", { name: "Target Bot" }).click();
  await page.getByRole("option", { name: "Field Service Estimator" }).click();
  await expect(page.getByRole("textbox", { name: "Prompt" })).toHaveValue("Estimate the roof");
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await expect(messages(page).getByText("I am on it.")).toBeVisible();
  await expect(page.getByRole("heading", { name: "Field Service Estimator", level: 1 })).toBeVisible();

  await page.getByRole("button", { name: "Chats" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "New chat" }).click();
  await expect(page.getByRole("dialog")).toBeHidden();
  await expect(messages(page)).toBeHidden();
});

const entry = (page: Page, title: string) => page.getByRole("region", { name: /Today|Earlier/ }).getByRole("button", { name: title });

const countBlankFaces = (page: Page) => page.getByRole("listitem").locator("canvas").evaluateAll((faces: HTMLCanvasElement[]) => (
  faces.length > 0 ? faces.filter((face) => face.getContext("2d")?.getImageData(9, 9, 1, 1).data[3] !== 255).length : "No faces at all"
));

test("a bot that he clicks brings its app in place of the last one's, and begins a new chat from its menu", async ({ page, studio }) => {
  await studio.open(page);
  const bots = page.getByRole("list", { name: "Bots" });
  const apps = page.getByRole("list", { name: "Tabs" }).getByRole("listitem");
  await bots.getByRole("button", { name: /Orsela/ }).click();
  await expect(apps).toHaveCount(1);
  await bots.getByRole("button", { name: "Oriwen" }).click();
  await expect(apps.filter({ hasText: "Oriwen" })).toHaveCount(1);
  await expect(apps).toHaveCount(1);
  if (process.env["PICTURES"]) await page.screenshot({ path: `${process.env["PICTURES"]}/bots.png` });
  await bots.getByRole("button", { name: /Orsela/ }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "New chat" }).click();
  await expect(page.getByRole("heading", { name: /Orsela/ })).toBeVisible();
});
