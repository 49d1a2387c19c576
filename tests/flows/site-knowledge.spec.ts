/*
 * Runs two chats about the same site, one after the other, and reads the model's last request to
 * see what the second one inherits from the first. The model's replies are queued before the
 * message that uses them up.
 */
import { send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

test("a way that the agent has found once is known the next time, without whom it was gone for", async ({ page, studio, model }) => {
  await studio.open(page);
  model
    .say(replyWith({ tool: "navigate", url: "http://books.test/" }))
    .say(replyWith({ tool: "click", target: "#1" }))
    .say(replyWith({ tool: "type", target: "#5", text: "Ana Smith" }, { tool: "click", target: "#6" }))
    .say(replyWith({ tool: "click", target: "#11" }))
    .say("She owes 120.00.");
  await send(page, "Just look up on http://books.test/ what the invoice of Ana Smith says");
  await waitForReply(page, "She owes 120.00.");
  expect(lastRequest(model)).toContain("Ana Smith owes 120.00");
  // The way is stored on its own time, not together with the answer, so the new chat must wait for
  // it.
  await expect.poll(() => page.evaluate(() => JSON.stringify({ ...localStorage }))).toContain("Remembered the way through books.test");

  await page.getByRole("button", { name: "New chat" }).first().click();
  model.say("One moment.");
  await send(page, "Just look up on http://books.test/ what the invoice of Ben Miller says");
  await waitForReply(page, "One moment.");
  // The third step keeps the field, Customer, and drops the typed "Ana Smith", so the way serves
  // Ben Miller as well.
  expect(lastRequest(model)).toContain("1. navigate http://books.test/ -> 2. click Invoices -> 3. type Customer -> 4. click Search");
  expect(lastRequest(model)).not.toMatch(/Ana|Smith/);
});
