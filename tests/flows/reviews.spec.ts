import type { Page } from "@playwright/test";
import { messages, send } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

const card = (page: Page) => messages(page).getByRole("article").filter({ hasText: "Senior Architect Review" }).last();

test("a review streams into every window, and ends as cut off when its own is closed", async ({ page, studio, model }) => {
  model.say(replyWith({ tool: "surgical_api_review", question: "Is the plan sound?" }));
  model.say("VERDICT: WARNINGS\n- Lock the stock row before the payment, and name a timeout for the provider", { pauseMs: 1500 });
  await studio.open(page);
  await send(page, "Have another model check our checkout through its API");
  await expect(card(page)).toContainText("Lock");

  const other = await page.context().newPage();
  await other.goto(page.url());
  await expect(card(other)).toContainText("Lock the");
  await page.close();
  await other.reload();
  await expect(card(other)).toContainText("Reviewer Error");
  await expect(card(other)).toContainText("Ask again");
});
