/*
 * Gives bots voices in four ways through the studio's own screens: from a sound file, from a
 * description, by a tool call of the model, and from a voice service that runs beside the test.
 * The first test reads the stored profiles straight from local storage and compares them before
 * and after a restart. The second one must put the address of its service into the settings before
 * the studio loads, and closes the service at the end. The sound file is built in memory, so the
 * length that should be heard is known exactly.
 */
import { startVoiceServices } from "../world/speech/voice-services.ts";
import { composer, send } from "./chat-screen.ts";
import { noteHeardSounds } from "./heard-sounds.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("a bot gets a voice from its recording and one from its description, and keeps both over a restart", async ({ page, studio, model }) => {
  const heard = await noteHeardSounds(page);
  // Maps the name of each bot that has a voice to its profile. Bots without one are left out, and
  // a store that isn't there yet counts as no bots, so a poll may begin before anything is
  // written.
  const voices = () => page.evaluate(() => {
    const { bots } = JSON.parse(localStorage["daravor_bot_store_v1"] ?? '{"bots":[]}') as { bots: { name: string; voiceProfile?: object }[] };
    return Object.fromEntries(bots.flatMap(({ name, voiceProfile }) => (voiceProfile ? [[name, voiceProfile]] : [])));
  });

  await studio.open(page);
  // It takes the focus from a menu that is opened earlier.
  await expect(composer(page)).toBeFocused();
  // all() takes the buttons that are there at this moment and doesn't wait for any. It has to come
  // after the composer has its focus, or the list could still be empty and both names would become
  // "undefined".
  const [first, second] = await page.getByRole("list", { name: "Bots" }).getByRole("button").all();
  const names = [await first?.getAttribute("aria-label"), await second?.getAttribute("aria-label")].map(String);
  await first?.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Face and voice…" }).click();
  await page.getByRole("tab", { name: "Voice" }).click();
  await page.getByRole("button", { name: "Import a recording…" }).click();
  const dialog = page.getByRole("dialog", { name: `A recorded voice for ${names[0]}` });
  const choose = (content: Buffer) => dialog.locator("input[type=file]").setInputFiles({ name: "ann.wav", mimeType: "audio/wav", buffer: content });
  // Eight letters with no sound header. The refusal must leave the dialog open, because the next
  // file goes into the same input.
  await choose(Buffer.from("no sound"));
  await dialog.getByRole("button", { name: "Import" }).click();
  await expect(dialog.getByRole("alert")).toContainText("Nothing can be heard");
  await choose(halfSecond());
  await dialog.getByRole("button", { name: "Import" }).click();
  await expect(page.getByText(`Imported "ann.wav" audio model for ${names[0]}!`)).toBeVisible();
  // 24,000 bytes of 16-bit samples are 12,000 samples, which last 0.5 seconds at 24,000 a second.
  // The list has one entry, so the refused file was not played.
  await expect.poll(heard).toEqual([0.5]);
  // Compares the whole map: the import must not have given a voice to any other bot.
  await expect.poll(voices).toEqual({ [names[0] ?? ""]: expect.objectContaining({ referenceAudioUrl: expect.stringContaining("botvoice_default") }) });

  // A voice from the menu is no new form of the one that the bot was described with.
  await page.getByRole("textbox", { name: "Describe the voice" }).fill("A sneaky old goblin");
  await page.getByRole("button", { name: "Make this voice" }).click();
  // A locator looks its element up anew at every use. That is why it can be clicked here and
  // expected again below, after the button has been called "Voice: Charon" in between.
  const voiceMenu = page.getByRole("dialog").getByRole("button", { name: "Voice: A sneaky old goblin" });
  await voiceMenu.click();
  await page.getByRole("menuitemcheckbox", { name: /^Charon/ }).click();
  await expect(page.getByText("Active Voice: Charon")).toBeVisible();
  await page.getByRole("dialog").getByRole("button", { name: "Voice: Charon" }).click();
  await page.getByRole("menuitemcheckbox", { name: "A sneaky old goblin" }).click();
  await expect(voiceMenu).toBeVisible();
  // The way to Charon and back must return the values that the description led to, with nothing of
  // Charon left in them.
  expect((await voices())[names[0] ?? ""]).toMatchObject({ geminiVoiceName: "Aoede", accent: "sneaky_goblin" });

  await page.keyboard.press("Escape");
  await second?.click();
  // The call names no bot. The voice has to go to the bot whose chat is open, which is the second
  // one since the click above.
  model.say(replyWith({ tool: "create_bot_voice", description: "A gruff old dwarf" })).say("Done.");
  await send(page, "Give yourself the voice of a gruff old dwarf");
  // Waits until both bots have a voice, so that the copy taken next is complete. Both sides are
  // sorted, as the order in the store doesn't matter here.
  await expect.poll(async () => Object.keys(await voices()).sort()).toEqual([...names].sort());
  const before = await voices();
  expect(before[names[1] ?? ""]).toMatchObject({ accent: "mountain_dwarf" });

  await studio.restart();
  await page.reload();
  await expect(page.getByRole("list", { name: "Bots" })).toBeVisible();
  expect(await voices()).toEqual(before);
});

test("all bots get voices at once and lose them at once; one gets a voice that Gemini makes for it, and speaks with it", async ({ page, studio }) => {
  const services = await startVoiceServices();
  // Runs in the page ahead of its own scripts at every load, and gets address and key as an
  // argument because it can't reach variables of the test. The settings must be stored by then,
  // since parsing a missing entry would throw. An entry for the provider that already exists is
  // kept.
  await page.addInitScript(({ address, apiKey }) => {
    const settings = JSON.parse(localStorage["vyra_bot_settings_v1"]);
    settings.providers.gemini_byok ??= { apiKey, baseUrl: address, defaultModel: "" };
    localStorage["vyra_bot_settings_v1"] = JSON.stringify(settings);
  }, { address: services.address, apiKey: services.key });
  await studio.open(page);
  await page.getByRole("button", { name: "Open Bot Market" }).click();
  const market = page.getByRole("dialog", { name: "Bot Market" });
  await market.getByRole("radio", { name: "My own" }).click();
  await market.getByRole("button", { name: "Voices for all" }).click();
  await page.getByRole("button", { name: "Give them voices" }).click();
  await expect(market.getByRole("status")).toContainText("unique Vyra Studio HD emotional voice models for 15 bots");
  await market.getByRole("button", { name: "Undo voices" }).click();
  await expect(market.getByRole("button", { name: "Voices for all" })).toBeVisible();
  await page.keyboard.press("Escape");

  await page.getByRole("list", { name: "Bots" }).getByRole("button").first().click({ button: "right" });
  await page.getByRole("menuitem", { name: "Face and voice…" }).click();
  await page.getByRole("tab", { name: "Voice" }).click();
  await page.getByRole("textbox", { name: "Describe the voice" }).fill("A gruff old baker");
  await page.getByRole("button", { name: "Let Gemini make it…" }).click();
  // Without "exact" the name would also match "Let Gemini make it…", since names are compared by
  // part and without regard to case.
  await page.getByRole("button", { name: "Make it", exact: true }).click();
  await expect(page.getByRole("button", { name: "Voice: A gruff old baker" })).toBeVisible();
  // The button above shows that the voice was made. This shows that it is also used: the latest
  // request to the service has to ask for speech with that voice.
  await expect.poll(() => JSON.stringify(services.requests.at(-1)?.body)).toContain('"voiceConfig":{"voice":"voice_1"}');
  await services.close();
});

function halfSecond(): Buffer {
  // A WAV header of 44 bytes, then 24,000 bytes of sound.
  const file = Buffer.alloc(44 + 24_000);
  // The underscores keep the place of the length at offset 4, which the next line fills in.
  file.write("RIFF____WAVEfmt ", "latin1");
  // The 32-bit fields: the file's length without its first 8 bytes (24,036), the size of the
  // format block, samples a second, bytes a second (24,000 × 2) and the length of the sound. WAV
  // stores them with the low byte first.
  [[4, file.length - 8], [16, 16], [24, 24_000], [28, 48_000], [40, 24_000]].forEach(([offset = 0, value = 0]) => file.writeUInt32LE(value, offset));
  // The 16-bit fields: plain samples, one channel, 2 bytes for each sample, 16 bits.
  [[20, 1], [22, 1], [32, 2], [34, 16]].forEach(([offset = 0, value = 0]) => file.writeUInt16LE(value, offset));
  file.write("data", 36, "latin1");
  // A square wave: the sign changes every 100 bytes, which is 50 samples, so a full wave takes 100
  // samples and the tone has 240 Hz.
  for (let offset = 44; offset < file.length; offset += 2) file.writeInt16LE(offset % 200 < 100 ? 8000 : -8000, offset);
  return file;
}
