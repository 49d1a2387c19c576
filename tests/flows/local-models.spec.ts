/*
 * Covers how a model on the owner's computer is set up, chosen and used, with a made-up Ollama
 * server whose downloads the tests can hold back. Settings are put into the browser's storage
 * before the studio opens, so that it looks for the server at the test's address. The first two
 * tests differ in how the download ends: one lets it finish in the background, the other never
 * does. The last mixes a hosted model with a local one that reads pictures.
 */
import { attachments, messages, send } from "./chat-screen.ts";
import { lastRequest, test as testWithModel } from "./studio-with-model.ts";
import { expect, test } from "./studio.ts";

test("an owner without a key sets up a local model by keyboard, goes on working, and gets its first answer", async ({ page, studio, models }) => {
  let bringRest = () => {};
  // A promise runs its function at once, so from here on bringRest ends the download. Until it is
  // called, the rest doesn't arrive.
  models.ollama.isRestThere = new Promise<void>((resolve) => (bringRest = resolve));
  models.script.say("Hello from your own computer.");
  const settings = { hasCompletedOnboarding: true, providers: { local: { baseUrl: `${models.addresses.ollama}/v1`, defaultModel: "" } } };
  await page.addInitScript((stored) => {
    // The script runs again on each load, and ??= keeps it from overwriting what the studio has
    // stored since.
    localStorage["vyra_bot_settings_v1"] ??= stored;
  }, JSON.stringify(settings));
  await studio.open(page);

  await page.getByRole("button", { name: "Settings" }).first().press("Enter");
  const dock = page.getByRole("complementary", { name: "Dock" });
  // The arrow key moves on to the next tab, in keeping with a test that uses no mouse.
  await dock.getByRole("tab", { name: "Models and keys" }).press("ArrowRight");
  await expect(dock.getByText("Found 1 model(s)")).toBeVisible();

  await dock.getByRole("button", { name: "1-Click Auto-Setup" }).press("Enter");
  await expect(page.getByRole("dialog")).toContainText("Frees 4.7 GB");
  await page.getByRole("button", { name: "Swap and keep" }).press("Enter");
  await expect(dock.getByText("Setting up")).toBeVisible();
  // The dock closes while the download is still held back, so the setup has to finish without it.
  await dock.getByRole("button", { name: "Close the dock" }).press("Enter");
  bringRest();
  await expect(page.getByText("Active Local Brain set to")).toBeVisible();

  await send(page, "Are you there?");
  await expect(messages(page)).toContainText("Hello from your own computer.");
});

test("a first start brings the chosen model, and the installed one answers at one click", async ({ page, studio, models }) => {
  // This promise never settles, so the download is sure to be still running when "Stop" is
  // pressed.
  models.ollama.isRestThere = new Promise(() => {});
  models.script.say("Hello from your own computer.");
  await page.addInitScript((ollamaEndpoint) => {
    localStorage["daravor_local_host_v1"] ??= JSON.stringify({ ollamaEndpoint });
  }, models.addresses.ollama);
  await studio.open(page, { isFirstStart: true });
  await page.getByRole("button", { name: "Continue" }).click();
  await page.getByLabel("Model on this computer").click();
  await page.getByRole("option", { name: /to be downloaded/ }).click();
  await page.getByRole("button", { name: "Start" }).click();

  await page.getByRole("button", { name: "Stop" }).click();
  await page.getByRole("button", { name: "Use qwen2.5-coder:7b" }).click();
  // Nothing clicks into the composer first, so the choice of the model must have put the focus
  // there.
  await page.keyboard.type("Are you there?");
  await page.keyboard.press("Enter");
  await expect(messages(page)).toContainText("Hello from your own computer.");
});

testWithModel("a model that takes no pictures reads what the one pinned for them sees", async ({ page, studio, models, model }) => {
  // The model must count as installed before the studio opens, because the pin below names it.
  models.ollama.installed.add("qwen3-vl:2b");
  await page.addInitScript((ollamaEndpoint) => {
    localStorage["daravor_local_host_v1"] ??= JSON.stringify({ ollamaEndpoint, rolePins: { visionVideoModel: "qwen3-vl:2b" } });
  }, models.addresses.ollama);
  // The replies are used in order, whichever provider asks: a refusal of the picture, its
  // description by the local model, and the answer built on that.
  model.fail(400, "No endpoints found that support image input").say("A receipt over 12.40 dollars.").say("You have paid 12.40 dollars.");
  await studio.open(page);
  // Any picture will do, since what is "seen" in it is scripted.
  await attachments(page).setInputFiles({ name: "receipt.png", mimeType: "image/png", buffer: await page.screenshot() });
  await expect(page.getByRole("button", { name: "Remove attachment" })).toBeVisible();
  await send(page, "What have I paid?");
  await expect(messages(page)).toContainText("You have paid 12.40 dollars.");
  expect(model.requests.map(({ provider }) => provider)).toEqual(["openai", "ollama", "openai"]);
  expect(lastRequest(model)).toContain("A receipt over 12.40 dollars.");
});
