import type { ProviderId } from "../../src/settings/app-settings.ts";
import { attachments, messages, send } from "./chat-screen.ts";
import { expect, test as studioTest } from "./studio.ts";

/** As its maker builds it, the studio knows the gateway of the managed models. */
const test = studioTest.extend({ program: "dist/for-tests" });

const dot = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

test("every provider gets the picture, acts and answers", async ({ context, page, studio, models }) => {
  const { openai, claude, gemini, ollama, gateway } = models.addresses;
  // All providers share one key and one default model. The model's name comes back in the path
  // expected of gemini_byok.
  const provider = (baseUrl: string) => ({ baseUrl, apiKey: "key", defaultModel: "gemini-3.8-flash" });
  const settings = {
    hasCompletedOnboarding: true,
    // The voice would ask Gemini too, and take the next reply of the script.
    autoSpeak: false,
    providers: {
      gemini_byok: provider(gemini),
      claude: provider(claude),
      openai: provider(`${openai}/v1`),
      openrouter: provider(`${openai}/v1`),
      groq: provider(`${openai}/v1`),
      deepseek: provider(openai),
      local: provider(openai),
    },
  };
  await page.addInitScript(
    ([stored, host]) => Object.assign(localStorage, { vyra_bot_settings_v1: stored, daravor_local_host_v1: host }),
    [JSON.stringify(settings), JSON.stringify({ ollamaEndpoint: ollama })] as const,
  );
  // Set on the context and not on the page, so the second window gets the same gateway.
  await context.addInitScript((address) => Object.assign(globalThis, { cloudGateway: address }), gateway);
  await studio.open(page);
  // Browsers report a change of localStorage to the other windows of an origin, not to the one
  // that wrote it. The switch is therefore made from here, and the chatting page learns of it
  // without a reload.
  const otherWindow = await context.newPage();
  await otherWindow.goto(new URL("/kit.html", page.url()).href);
  await page.bringToFront();
  // Until then, its server passes for one that speaks OpenAI's protocol.
  await expect.poll(() => otherWindow.evaluate(() => localStorage["daravor_local_host_v1"])).toContain("qwen2.5-coder");

  // Each row gives the provider, the path it must call, and a new base address if it needs one. A
  // base ending in /v1 isn't given a second one, deepseek gets none, and local adds it for itself.
  // The row with Ollama's address comes last because that address stays stored.
  const askedInTurn: [ProviderId, path: string, baseUrl?: string][] = [
    ["gemini", "/v1/ai/chat"],
    ["gemini_byok", "/v1beta/models/gemini-3.8-flash:streamGenerateContent"],
    ["claude", "/v1/messages"],
    ["openai", "/v1/chat/completions"],
    ["openrouter", "/v1/chat/completions"],
    ["groq", "/v1/chat/completions"],
    ["deepseek", "/chat/completions"],
    ["local", "/v1/chat/completions"],
    ["local", "/api/chat", ollama],
  ];
  for (const [index, [activeProvider, path, baseUrl]] of askedInTurn.entries()) {
    await otherWindow.evaluate(([id, address]) => {
      const stored = JSON.parse(localStorage["vyra_bot_settings_v1"]);
      if (address) stored.providers[id].baseUrl = address;
      localStorage["vyra_bot_settings_v1"] = JSON.stringify({ ...stored, activeProvider: id });
    }, [activeProvider, baseUrl] as const);

    // The first reply asks for a tool and the second one closes the turn. Number and name, such as
    // "Answer 6 of deepseek", keep a reply from an earlier turn from passing for this one.
    models.script
      .say('I look. <vyra_action>{"tool":"get_activity_log"}</vyra_action>')
      .say(`Answer ${index} of ${activeProvider}`);
    await attachments(page).setInputFiles({ name: "dot.png", mimeType: "image/png", buffer: Buffer.from(dot, "base64") });
    await expect(page.getByRole("button", { name: "Remove attachment" })).toBeVisible();
    await send(page, `What have you done, and what is this? (${index})`);
    const reply = messages(page).getByRole("article").last();
    await expect(reply).toContainText(`Answer ${index} of ${activeProvider}`);
    // The local provider shows a count of tokens where the others show a price.
    await expect(reply).toContainText(activeProvider === "local" ? "tokens" : "$");
    // A turn makes two requests: the question with the picture, then the one that carries the
    // tool's outcome. Both must go to the same path.
    const [question, observation] = models.script.requests.slice(-2);
    expect([question?.path, observation?.path]).toEqual([path, path]);
    // The base64 text must arrive unaltered, whatever shape the provider's protocol gives to the
    // body around it.
    expect(JSON.stringify(question?.body)).toContain(dot);
    expect(JSON.stringify(observation?.body)).toContain("Activity Log is currently empty.");
  }
});
