/*
 * Checks which voice reads a reply aloud: the paid cloud voice first, then the browser's own once
 * the service refuses the key. Both leave their mark in one list in the page, `heard`, where a
 * cloud sound counts as 0.5 and a call of `speechSynthesis.speak` as -1, so the list also tells
 * their order.
 */
import { startVoiceServices } from "../world/speech/voice-services.ts";
import { send } from "./chat-screen.ts";
import { noteHeardSounds } from "./heard-sounds.ts";
import { expect, test } from "./studio-with-model.ts";

test("a reply is heard in the voice that the owner pays for; another one speaks when its key is refused", async ({ page, studio, model }) => {
  const services = await startVoiceServices();
  const heard = await noteHeardSounds(page);
  await page.addInitScript(({ address, apiKey }) => {
    const settings = JSON.parse(localStorage["vyra_bot_settings_v1"]);
    settings.providers.gemini_byok = { apiKey, baseUrl: address, defaultModel: "" };
    localStorage["vyra_bot_settings_v1"] = JSON.stringify(settings);

    const { heard } = window as unknown as { heard: number[] };
    const speak = speechSynthesis.speak.bind(speechSynthesis);
    speechSynthesis.speak = (utterance) => {
      heard.push(-1);
      speak(utterance);
    };
  }, { address: services.address, apiKey: services.key });

  await studio.open(page);
  model.say("The build is green. It took four minutes. Shall I go on?", { pauseMs: 40 });
  await send(page, "How is the build?");
  await expect.poll(heard).toEqual([0.5, 0.5, 0.5]);
  // In the JSON text a line break is a backslash and an n. The pattern takes what follows a blank
  // line, up to the next quote.
  expect(services.requests.map(({ body }) => /(?<=\\n\\n).*?(?=")/.exec(JSON.stringify(body))?.[0])).toEqual([
    "The build is green.", "It took four minutes.", "Shall I go on?",
  ]);

  // The page goes on sending the old key.
  services.key = "another key";
  model.say("The key is not valid any more.");
  await send(page, "And now?");
  await expect.poll(heard).toEqual([0.5, 0.5, 0.5, -1]);
  await services.close();
});
