import { composer, messages, send } from "./chat-screen.ts";
import { expect, test } from "./studio.ts";

/** Without a key; the providers are those of the test world. */
test.beforeEach(async ({ page, models }) => {
  const { claude, openai } = models.addresses;
  await page.addInitScript((providers) => {
    localStorage["vyra_bot_settings_v1"] ??= JSON.stringify({ providers });
  }, { claude: { baseUrl: claude }, openai: { baseUrl: `${openai}/v1` } });
});

const claudeKey = `sk-ant-${"a".repeat(24)}`;
const openAiKey = `sk-proj-${"a".repeat(24)}`;

test("the first questions lead by keyboard to the first answer", async ({ page, context, studio, models }) => {
  models.script.fail(401, "invalid x-api-key").say("READY").say("Good morning, Maria.");
  await studio.open(page, { isFirstStart: true });
  await page.getByLabel("What should Oriwen call you?").waitFor();
  const otherWindow = await context.newPage();
  await otherWindow.goto(page.url());
  await expect(otherWindow.getByRole("heading", { name: /^Welcome/ })).toBeVisible();
  await page.bringToFront();

  await page.keyboard.type("Maria");
  await page.keyboard.press("Enter");
  await expect(page.getByLabel("Paste an API key")).toBeFocused();
  await page.keyboard.insertText(claudeKey);
  await page.keyboard.press("Enter");
  await expect(page.getByText("The provider doesn't accept the key.")).toBeVisible();
  await page.getByLabel("Paste an API key").fill(openAiKey);
  await page.keyboard.press("Enter");

  await expect(composer(page)).toBeFocused();
  await page.keyboard.type("Good morning");
  await page.keyboard.press("Enter");
  await expect(messages(page).getByText("Good morning, Maria.")).toBeVisible();
  await expect(composer(otherWindow)).toBeVisible();
  expect(JSON.stringify(models.script.requests.at(-1)?.body)).toContain("Maria");
});

test("a prompt without a key leads to one, and the settings keep what is changed", async ({ page, studio, models }) => {
  models.script.fail(401, "Incorrect API key provided").say("READY").say("Here I am.").say("READY");
  await studio.open(page, { isFirstStart: true });
  await page.getByRole("button", { name: "Continue" }).click();
  // Nobody's key is lost without a word.
  await page.keyboard.type("a-key-of-some-other-provider");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("combobox", { name: "Which provider gave you this key?" })).toBeFocused();
  await page.getByLabel("Paste an API key").fill("");
  await page.keyboard.press("Enter");
  await send(page, "Are you there?");
  await page.keyboard.insertText(openAiKey);
  await page.keyboard.press("Enter");
  await expect(page.getByText("The provider doesn't accept the key.")).toBeVisible();
  await expect(page.getByRole("list", { name: "Models that are ready" })).toBeHidden();
  await page.keyboard.press("Enter");
  await expect(composer(page)).toBeFocused();
  await page.keyboard.press("Enter");
  await expect(messages(page).getByText("Here I am.")).toBeVisible();

  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await page.getByLabel("Model", { exact: true }).fill("gpt-5.4-mini");
  await page.getByRole("button", { name: "Test", exact: true }).click();
  await expect(page.getByText('Connected successfully! Response: "READY"')).toBeVisible();
  await expect(page.getByText("✓ Auto-Saved")).toBeVisible();
  expect(models.script.requests.at(-1)?.body).toMatchObject({ model: "gpt-5.4-mini" });
  await page.reload();
  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await expect(page.getByLabel("Model", { exact: true })).toHaveValue("gpt-5.4-mini");
  await expect(page.getByText("OpenAI is chosen for your chats.")).toBeVisible();
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(openAiKey);
});
