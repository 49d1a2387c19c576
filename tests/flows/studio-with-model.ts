import type { ReplyScript } from "../world/models/reply-script.ts";
import { expect, test as studioTest } from "./studio.ts";

/** A studio whose owner has chosen a model: the scripted one of the test world. */
export const test = studioTest.extend<{ model: ReplyScript }>({
  model: [
    async ({ page, models }, provide) => {
      const settings = {
        activeProvider: "openai",
        activeModel: "gpt-5.4",
        hasCompletedOnboarding: true,
        providers: { openai: { apiKey: "sk-test", baseUrl: `${models.addresses.openai}/v1`, defaultModel: "gpt-5.4" } },
      };
      await page.addInitScript((stored) => {
        localStorage["vyra_bot_settings_v1"] ??= stored;
      }, JSON.stringify(settings));
      await provide(models.script);
    },
    { auto: true },
  ],
});

/** What the model read last. */
export function lastRequest(model: ReplyScript): string {
  return JSON.stringify(model.requests.at(-1)?.body);
}

/** A reply in which the model asks for these actions. */
export function replyWith(...actions: object[]): string {
  return actions.map((action) => `<vyra_action>${JSON.stringify(action)}</vyra_action>`).join("\n");
}

export { expect };
