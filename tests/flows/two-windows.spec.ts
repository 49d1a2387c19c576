import { approvalCard, messages, send } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("a wish in one window allows nothing in another", async ({ page, context, studio, model }) => {
  model
    .say(replyWith({ tool: "navigate", url: "http://clients.test/" }))
    .say(`I have a look at the first one. ${replyWith({ tool: "click", target: "✕" })}`, { pauseMs: 500 })
    .say("Let me think about that for a good while, for it matters", { pauseMs: 3000 });
  await studio.open(page);
  await send(page, "Show me the clients");
  await expect.poll(() => model.requests.length).toBe(2);

  const other = await context.newPage();
  await other.goto(page.url());
  await other.getByRole("button", { name: "New chat" }).first().click();
  await send(other, "Delete the client Ana");
  await expect(messages(other).getByText("Let me")).toBeVisible();

  await expect(approvalCard(page)).toContainText("Delete client");
  await approvalCard(page).getByRole("button", { name: "Deny" }).click();
});
