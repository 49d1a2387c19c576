/*
 * Opens a second window for a bot from the studio's composer and checks that the two don't mix:
 * neither their chats and tabs, nor their sign-ins on the same site. The first test speaks to the
 * scripted model through the chat. The second passes it by and gives tool calls straight to the
 * browser agent of each window. Both get the window from one helper, which returns it when its
 * composer can be used.
 */
import { mergeTests, type BrowserContext, type Page } from "@playwright/test";
import { act, findAgent, runInPage, test as testWithDoor } from "./agent-door.ts";
import { composer, messages, send } from "./chat-screen.ts";
import { expect, test as testWithModel } from "./studio-with-model.ts";

/**
 * Joins the fixtures of both modules, so that a test here can ask for the scripted model and still
 * work through the agent's door.
 */
const test = mergeTests(testWithDoor, testWithModel);

const tabs = (page: Page) => page.getByRole("complementary", { name: "Dock" }).getByRole("list", { name: "Tabs" });

test("a bot works in a window of its own, in its own chat, and the studio stays as it was", async ({ page, context, studio, model }) => {
  // The replies go out in this order: the first to the studio's prompt, the second to the prompt
  // in the bot's window, the third to the task that is begun from the list.
  model.say("Here is your plan.").say("The tea is fresh.").say("They have labels.");
  await studio.open(page);
  await send(page, "Plan my day");
  await expect(messages(page).getByText("Here is your plan.")).toBeVisible();

  await page.getByRole("button", { name: "Open the dock" }).click();
  await page.getByRole("textbox", { name: "Address or search" }).fill("http://shop.test/");
  await page.keyboard.press("Enter");
  await expect(tabs(page)).toContainText("Shop");

  const botWindow = await openBotWindow(page, context);
  await expect(botWindow.getByText("Here is your plan.")).toBeHidden();
  await expect(tabs(botWindow)).toHaveText("New tab");

  await send(botWindow, "How is the tea?");
  await expect(messages(botWindow).getByText("The tea is fresh.")).toBeVisible();
  await expect(messages(page).getByText("The tea is fresh.")).toBeHidden();

  await botWindow.getByRole("button", { name: "For later" }).click();
  await botWindow.getByLabel("A task for later").fill("Label the shelves");
  await botWindow.keyboard.press("Enter");
  // Exact, because the same words also stand inside longer texts such as 'Queued task: "Label the
  // shelves"'.
  await expect(botWindow.getByText("Label the shelves", { exact: true })).toBeVisible();
  await botWindow.getByRole("button", { name: "Between the bots" }).click();
  await expect(botWindow.getByText('Queued task: "Label the shelves"')).toBeVisible();
  await botWindow.getByRole("button", { name: 'Begin "Label the shelves" now' }).click();
  await expect(messages(botWindow).getByText("They have labels.")).toBeVisible();

  // After a reload the studio must come back to its own chat, although the later messages were
  // written in the bot's window.
  await page.reload();
  await expect(messages(page).getByText("Here is your plan.")).toBeVisible();
});

test("a bot's window isn't signed in where the studio is, and signs in for itself", async ({ page, context, studio }) => {
  const desk = { tool: "navigate", url: "http://desk.test/" };
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, desk);
  await act(agent, { tool: "type", target: "E-mail", text: "ana@tea.test" });
  expect(await act(agent, { tool: "type", target: "Password", text: "x", submit: true })).toContain("ana@tea.test");

  const botsAgent = await findAgent(await openBotWindow(page, context));
  expect(await act(botsAgent, desk)).toContain("http://desk.test/sign-in");
  // Nothing is typed into the form this time: with the entry saved, opening the same address has
  // to end in a page that greets bob.
  await botsAgent.evaluate((browserAgent) => browserAgent.saveVaultEntry({ siteName: "Desk", url: "http://desk.test/", username: "bob@oak.test", password: "x" }));
  expect(await act(botsAgent, desk)).toContain("bob@oak.test");
  // Asks the site again from within the studio's page, with the cookies of that page. It must
  // still know ana after bob has signed in, or the two windows would share one session.
  expect(await runInPage(agent, "fetch('/').then((answer) => answer.text())")).toContain("ana@tea.test");
});

async function openBotWindow(page: Page, context: BrowserContext): Promise<Page> {
  // Begins to listen before the command is sent and is awaited after it. A window that opened
  // sooner would be missed otherwise.
  const opens = context.waitForEvent("page");
  await composer(page).fill("Pop out Vyra Bot");
  await page.keyboard.press("Enter");
  const botWindow = await opens;
  await expect(composer(botWindow)).toBeVisible();
  return botWindow;
}
