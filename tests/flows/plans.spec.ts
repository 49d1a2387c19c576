/*
 * Follows a plan from the model's reply to its card in the chat and its steps in the dock. The
 * first test checks that a tick reaches a second window and outlives a killed studio; the second,
 * that a plan with a script to run stops for approval and shows progress during the run. Both read
 * the state from the card's step count or from the boxes.
 */
import type { Page } from "@playwright/test";
import { messages, send } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

const plan = `# New checkout

Customers pay on one page.

## Preparation

- [ ] Compare the payment providers
- [ ] Ask the accountant

## Building

- [ ] Write the page
`;
const dock = (page: Page) => page.getByRole("tabpanel", { name: "Plans" });
const step = (page: Page, label: string) => dock(page).getByRole("checkbox", { name: label });
/**
 * The article is found by the plan's title button, and the last match is taken because the same
 * plan may have more than one card in the chat.
 */
const card = (page: Page, title: string) =>
  messages(page).getByRole("article").filter({ has: page.getByRole("button", { name: title, exact: true }) }).last();

test("a plan from the chat stands beside it, and a step once ticked stays ticked, in every window", async ({ page, context, studio, model }) => {
  model.say(`Here it is.\n<vyra_plan title="New checkout">${plan}</vyra_plan>`);
  await studio.open(page);
  await send(page, "Make a plan for the new checkout");
  await expect(card(page, "New checkout")).toContainText("0 of 3 steps");
  await expect(messages(page)).not.toContainText("Ask the accountant");
  await page.getByRole("complementary", { name: "Dock" }).getByRole("button", { name: "Close the dock" }).click();
  const other = await context.newPage();
  await other.goto(page.url());
  await card(other, "New checkout").getByRole("button", { name: "New checkout" }).click();
  // Seeing the box empty here first proves that the later tick came to this open window without a
  // reload.
  await expect(step(other, "Ask the accountant")).not.toBeChecked();

  await card(page, "New checkout").getByRole("button", { name: "New checkout" }).click();
  await step(page, "Ask the accountant").click();
  await expect(step(other, "Ask the accountant")).toBeChecked();
  await expect(card(page, "New checkout")).toContainText("1 of 3 steps");
  // SIGKILL gives the process no chance to write anything on its way out, so the tick must have
  // been stored before.
  await studio.restart("SIGKILL");
  await page.reload();
  await card(page, "New checkout").getByRole("button", { name: "New checkout" }).click();
  await expect(step(page, "Ask the accountant")).toBeChecked();
  await expect(step(page, "Write the page")).not.toBeChecked();
});

test("a risky plan waits for its owner, and its boxes tick while the agent works", async ({ page, studio, model }) => {
  const content = "# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant\n- [ ] Move it";
  model.say(replyWith({ tool: "upsert_plan_artifact", content }, { tool: "run_local_script", command: "npm run move" }));
  await studio.open(page);
  await send(page, "Plan how to move the payroll, and do it");
  const payroll = card(page, "Payroll");
  await expect(payroll).toContainText("Awaiting Approval");
  await expect(messages(page)).toContainText("waits for your approval");
  // One request means that the agent did not go on to ask the model again while the plan waits.
  expect(model.requests).toHaveLength(1);

  let agrees = () => {};
  model
    .say(replyWith({ tool: "set_task_checklist", stepId: "plan_step_1", status: "done" }))
    .say("The accountant agrees.", { thinksUntil: new Promise<void>((resolve) => (agrees = resolve)) });
  await payroll.getByRole("button", { name: "Approve & Execute" }).click();
  // The closing reply is still held back at this point, so the count can only have moved from 0 to
  // 1 during the run, not at its end.
  await expect(payroll).toContainText("1 of 2 steps");
  agrees();
  await expect(messages(page)).toContainText("The accountant agrees.");
});
