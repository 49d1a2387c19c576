/*
 * Drives the studio with scripted model answers against a shop project that is copied into its
 * projects folder and served on a local port. Answers are queued with model.say before the message
 * or click that sets the model to work, and are used up in that order. The first test walks the
 * map, the plan approval and the live preview at phone size; the second compares the mission view
 * in the dock with the same view in its own window. Both close the shop's server as their last
 * step.
 */
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { copyProject, serveShop } from "../world/projects/copy-project.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { textOf } from "./docked-view.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

const phone = { width: 390, height: 844 };
const closeDock = (page: Page) => page.getByRole("complementary", { name: "Dock" }).getByRole("button", { name: "Close the dock" }).click();
const tab = (page: Page, name: string) => page.getByRole("navigation", { name: "Mobile Navigation" }).getByRole("button", { name });

test("on the phone the owner sees his app's places and the app itself, and lets a plan begin", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  const shop = await serveShop(folder);
  await studio.open(page);
  await openProject(page, folder);
  model.say(replyWith({ tool: "upsert_plan_artifact", content: "# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant\n- [ ] Move it" }));
  await send(page, "Plan how to move the payroll, and do it");
  await expect(messages(page)).toContainText("waits for your approval");
  // The plan is asked for at desktop size and the window shrinks afterwards. The dock is open by
  // then, so it is closed before the mobile navigation is used.
  await page.setViewportSize(phone);
  await closeDock(page);
  await tab(page, "Map").click();
  await page.getByRole("button", { name: "Safe Peek" }).click();
  // No page of the shop is open in the docked browser yet, so the peek can only explain what it
  // needs. The same button is pressed again further down, once /cart is loaded there.
  await expect(page.getByText("Safe Peek available when localhost preview is active.")).toBeVisible();
  await expect(page.getByRole("article").filter({ hasText: "/cart" })).toContainText("CODING 67%");

  // Queued before the approval, because approving alone makes the model go on; no further message
  // is sent.
  model.say("The accountant agrees.");
  await page.getByRole("button", { name: "Approve Review Before Live" }).click();
  await expect(page.getByText("“Payroll” waits for your yes.")).toBeHidden();
  await tab(page, "Chat").click();
  await waitForReply(page, "The accountant agrees.");

  model.say("Nobody has tested it.");
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "Browser");
  await page.getByLabel("Address or search").fill(`http://127.0.0.1:${shop.port}/cart`);
  await page.keyboard.press("Enter");
  // The docked page loads in its own time, so its text is read again and again until the cart's
  // "Pay" is there.
  await expect.poll(() => textOf(page.locator("docked-webview"))).toContain("Pay");
  await closeDock(page);
  await tab(page, "Map").click();
  await page.getByRole("button", { name: "Safe Peek" }).click();
  await expect(page.getByText(/^Live Localhost · \d+ KB · DLP ✓$/)).toBeVisible();
  await page.getByRole("article").filter({ hasText: "/wishlist" }).getByRole("button", { name: "+ Assign Bot" }).click();
  await waitForReply(page, "Nobody has tested it.");
  // The button words the message itself, so the request that reached the model is where its text
  // can be checked.
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain("Review and plan the next implementation step for");
  await shop.close();
});

test("mission control in a window of its own has the page and the cost of the studio's window", async ({ page, studio, model }) => {
  const folder = copyProject("router-shop", join(studio.projectsFolder, "shop"));
  const shop = await serveShop(folder);
  const address = `http://127.0.0.1:${shop.port}/cart`;
  await studio.open(page);
  await openProject(page, folder);
  // 16 characters repeated 1000 times make a reply of 16,000, long enough for a cost that three
  // decimals don't round to $0.000.
  model.say("Tea is a drink. ".repeat(1000));
  await send(page, "Tell me all about tea");
  await waitForReply(page, "Tea is a drink.");
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "Browser");
  await page.getByLabel("Address or search").fill(address);
  await page.keyboard.press("Enter");
  await expect.poll(() => textOf(page.locator("docked-webview"))).toContain("Pay");
  await openDockTab(page, "Mission");
  const cost = "What this session's replies cost";
  await expect(page.getByTitle(cost)).not.toHaveText("$0.000");
  // The wait starts ahead of the click; begun afterwards, it could miss a window that opens at
  // once.
  const opened = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "Open in a window of its own" }).click();
  const beside = await opened;
  await expect(beside.getByTitle(address)).toBeVisible();
  await expect(beside.getByTitle(cost)).toHaveText(await page.getByTitle(cost).innerText());
  await shop.close();
});
