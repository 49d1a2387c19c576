/*
 * Gives the studio a release server and a model folder of the test's own, and follows who answers
 * the chat: the installed engine first, and Ollama once that engine has broken down. Both reach
 * the studio through environment variables, so these are set before a host starts, and the server
 * closes only after all tests of the file.
 */
import { startEngineReleases, type EngineReleases } from "../world/models/engine-releases.ts";
import { messages, send } from "./chat-screen.ts";
import { expect, test } from "./studio.ts";

const sparse = "qwen3-vl:30b-a3b-instruct";
let engine: EngineReleases;

// The host of the flow takes over what stands in the environment.
test.beforeAll(async () => {
  engine = await startEngineReleases({ [sparse]: "heavy" });
  Object.assign(process.env, { DARAVOR_ENGINE_RELEASES: engine.address, OLLAMA_MODELS: engine.modelFolder });
});
test.afterAll(async () => {
  delete process.env["DARAVOR_ENGINE_RELEASES"];
  delete process.env["OLLAMA_MODELS"];
  await engine.close();
});

test("choosing a sparse model brings its engine, which answers the chats until it breaks down; then Ollama does", async ({ page, studio, models }) => {
  models.ollama.installed.add(sparse);
  await page.addInitScript((ollamaEndpoint) => {
    // This script runs again at each page load, also after the restart, and `??=` then leaves
    // alone what the studio has stored since.
    localStorage["daravor_local_host_v1"] ??= JSON.stringify({ ollamaEndpoint });
    localStorage["vyra_bot_settings_v1"] ??= JSON.stringify({
      hasCompletedOnboarding: true, providers: { local: { baseUrl: `${ollamaEndpoint}/v1`, defaultModel: "" } },
    });
  }, models.addresses.ollama);
  await studio.open(page);
  await page.getByRole("button", { name: "Settings" }).first().click();
  const dock = page.getByRole("complementary", { name: "Dock" });
  await dock.getByRole("tab", { name: "Local brain" }).click();
  await expect(dock.getByRole("button", { name: "Install the engine" })).toBeVisible();
  await dock.getByRole("button", { name: `Use ${sparse}` }).click();
  await expect(dock.getByText("llama.cpp 9001 runs them from Ollama's files, on Test Graphics 8.")).toBeVisible();
  expect(engine.downloads).toBe(1);
  await dock.getByRole("button", { name: "Test it" }).click();
  await expect(dock.getByText('($0.00): "The engine answers."')).toBeVisible();
  await dock.getByRole("button", { name: "Close the dock" }).click();

  await send(page, "Are you there?");
  await expect(messages(page)).toContainText("The engine answers.");
  // The scripted model behind Ollama has had no request, so the answer can only have come from the
  // engine.
  expect(models.script.requests).toEqual([]);

  // A killed studio leaves the engine running; the next one starts its own.
  await studio.restart("SIGKILL");
  await studio.open(page);
  await send(page, "And now?");
  await expect(messages(page)).toContainText("Loading the model.");
  // One of the two is the answer from before the kill, which has survived it; the other comes from
  // the newly started engine.
  await expect(messages(page).getByText("The engine answers.")).toHaveCount(2);

  models.script.say("Ollama takes over.");
  await send(page, "Break down");
  await expect(messages(page)).toContainText("Ollama takes over.");
});
