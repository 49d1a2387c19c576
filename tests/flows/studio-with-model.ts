import type { ReplyScript } from "../world/models/reply-script.ts";
import { startModelServers } from "../world/models/model-servers.ts";
import { expect, test as studioTest } from "./studio.ts";

/** A studio whose owner has chosen a model: the scripted one of the test world. */
export const test = studioTest.extend<{ model: ReplyScript }>({
  model: [
    async ({ page }, provide) => {
      const models = await startModelServers();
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
      await models.close();
    },
    { auto: true },
  ],
});

export { expect };
