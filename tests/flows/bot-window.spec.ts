import { composer, messages, send } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

test("a bot works in a window of its own, in its own chat, and the studio stays as it was", async ({ page, context, studio, model }) => {
  model.say("Here is your plan.").say("The tea is fresh.");
  await studio.open(page);
  await send(page, "Plan my day");
  await expect(messages(page).getByText("Here is your plan.")).toBeVisible();

  const botWindow = await context.newPage();
  await botWindow.goto(`${new URL(page.url()).origin}/?popout=vyra_studio_ide`);
  await expect(composer(botWindow)).toBeVisible();
  await expect(botWindow.getByText("Here is your plan.")).toBeHidden();

  await send(botWindow, "open http://clients.test.dev");
  await botWindow.screenshot({ path: "/work/looks/bot-window.png" });
  await send(botWindow, "How is the tea?");
  await expect(messages(botWindow).getByText("The tea is fresh.")).toBeVisible();
  await expect(messages(page).getByText("The tea is fresh.")).toBeHidden();
  await botWindow.screenshot({ path: "/work/looks/bot-window-2.png" });

  await botWindow.getByRole("button", { name: "For later" }).click();
  await botWindow.getByLabel("A task for later").fill("Label the shelves");
  await botWindow.keyboard.press("Enter");
  await expect(botWindow.getByText("Label the shelves", { exact: true })).toBeVisible();
  await botWindow.getByRole("button", { name: "Between the bots" }).click();
  await expect(botWindow.getByText('Queued task: "Label the shelves"')).toBeVisible();
  await botWindow.screenshot({ path: "/work/looks/bot-window-3.png" });

  await page.reload();
  await expect(messages(page).getByText("Here is your plan.")).toBeVisible();
});
