/*
 * Follows one text field through picking files with "@", undo, waiting messages and lost pages.
 * The model's three replies are queued at the start and used up in order, and the last one is slow
 * on purpose so that the next message has to wait. That message then serves as the draft which
 * must outlive a reload and a crash.
 */
import { composer, messages, send } from "./chat-screen.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

test("a file that is picked by keyboard goes to the model, and a message that waits comes back whole", async ({ page, context, studio, model }) => {
  // The first message uses up two replies, the step and the sentence after it. The third answers
  // the question about the plan, and its pauses keep the model busy while the next message is
  // typed.
  model
    .say('<vyra_action>{"tool":"create_coding_project","name":"Tea Shop"}</vyra_action>')
    .say("The project is there.")
    .say(`Tea, ${"and more tea, ".repeat(50)}`, { pauseMs: 400 });
  await studio.open(page);
  const field = composer(page);
  await send(page, "Make a project called Tea Shop");
  await expect(messages(page).getByText("The project is there.")).toBeVisible();

  await field.pressSequentially("What is planned in @mast");
  await expect(page.getByRole("option", { name: /MASTER_PLAN\.md/, selected: true })).toBeVisible();
  // While the list is open, Enter picks the option and sends nothing. The Enter after the undo
  // checks sends.
  await field.press("Enter");
  await expect(field).toHaveValue("What is planned in @MASTER_PLAN.md ");
  await field.press("Control+z");
  await expect(field).toHaveValue("What is planned in @mast");
  await field.press("Control+Shift+z");
  await expect(field).toHaveValue("What is planned in @MASTER_PLAN.md ");
  await field.press("Enter");
  await expect(messages(page).getByText("Tea, and more")).toBeVisible();
  expect(lastRequest(model)).toContain("# Tea Shop — MASTER PLAN");

  await field.pressSequentially("Then save @proj");
  await expect(page.getByRole("option", { name: /@project — Tea Shop/ })).toBeVisible();
  await field.press("Escape");
  await expect(page.getByRole("listbox")).toBeHidden();
  await field.press("Backspace");
  await expect(page.getByRole("option", { name: /@project — Tea Shop/ })).toBeVisible();
  await field.press("Tab");
  await field.press("Enter");
  await page.getByRole("button", { name: "Back to the text field" }).click();
  await expect(field).toHaveValue("Then save @project ");
  await page.reload();
  await expect(field).toHaveValue("Then save @project ");
  await expect(page.getByRole("button", { name: "Remove context pill: @project" })).toBeVisible();

  const address = page.url();
  const crash = page.waitForEvent("crash");
  // This navigation can't finish normally, so its rejection is swallowed and the crash event is
  // awaited instead. The listener has to exist before it.
  page.goto("chrome://crash").catch(() => {});
  await crash;
  const next = await context.newPage();
  await next.goto(address);
  await expect(composer(next)).toHaveValue("Then save @project ");
});
