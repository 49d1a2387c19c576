/*
 * Checks that an owner gets his work back after a loss or a move, in four cases: a recovery kit on
 * a second installation, a lost vault key, a file with chats, bots and settings, and a data folder
 * that vanishes for a while. The second computer is played by another host process with an empty
 * home folder and a browser context of its own, so it shares neither disk nor localStorage with
 * the first. Whatever turns up there must have come through the saved file. Kits and homes lie in
 * the system's temporary folder, and the tests remove them at their end.
 */
import { randomUUID } from "node:crypto";
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { findAgent, test } from "./agent-door.ts";
import { callHost } from "./call-host.ts";
import { composer, messages, scrollUpTo, send } from "./chat-screen.ts";
import { startHostProcess } from "./host-process.ts";
import { expect } from "./studio.ts";
import { lastRequest, replyWith } from "./studio-with-model.ts";

const passphrase = "green tea at four";

/**
 * Leaves the passphrase filled in, so the caller can save or restore a kit straight away.
 */
async function openPrivacy(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Privacy" }).click();
  await page.getByLabel("Passphrase").fill(passphrase);
}

/**
 * Several sections have a file input, so the input is looked up within its named region.
 */
const fileOf = (page: Page, section: string) => page.getByRole("region", { name: section }).locator("input[type=file]");

test("a kit opens a second installation, and chats there answer with the key that it brings", async ({ page, studio, model, models, program, browser }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  for (const siteName of ["Shop", "Bank", "Post"]) {
    await agent.evaluate((browserAgent, name) => browserAgent.saveVaultEntry({ siteName: name, url: `https://${name}.test`, username: "ana", password: `${name}-4711` }), siteName);
  }
  await expect(page.getByText("Your 3 saved passwords and keys are on this computer only.")).toBeVisible();
  await page.getByRole("button", { name: "Make a recovery kit" }).click();
  await page.getByLabel("Passphrase").fill(passphrase);
  // The wait has to begin before the click, or a quick download could be over before anyone
  // listens. It is awaited only when the file is saved.
  const saving = page.waitForEvent("download");
  await page.getByRole("button", { name: "Save a recovery kit" }).click();
  const kit = join(tmpdir(), `${randomUUID()}.json`);
  await (await saving).saveAs(kit);
  // Three sites were stored, and the fourth secret is the provider's key, which the second
  // installation needs in order to answer.
  await expect(page.getByText(/4 Vault credential\(s\) sealed/)).toBeVisible();
  await page.getByRole("button", { name: "Show the entries" }).click();
  await expect(page.getByRole("list", { name: "Audit log" })).toContainText("Made a recovery kit with 4 passwords and keys");
  await expect(page.getByText("All 4 entries are as they were written.")).toBeVisible();

  const home = mkdtempSync(join(tmpdir(), "studio-second-"));
  const second = await startHostProcess({ program, home, chromiumFlags: [] });
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  const there = await context.newPage();
  // `??=` writes these settings on the first load and leaves them alone afterwards, so a reload
  // can't undo what the kit restored. They hold an address for OpenAI but no key.
  await there.addInitScript((baseUrl) => {
    localStorage["vyra_bot_settings_v1"] ??= JSON.stringify({ hasCompletedOnboarding: true, providers: { openai: { baseUrl } } });
  }, `${models.addresses.openai}/v1`);
  await there.goto(second.openingAddress);
  // Without a key there can be no answer, and the chat offers the recovery kit instead. No reply
  // is queued yet, so none can be used up here.
  await send(there, "Good morning");
  await there.getByRole("button", { name: "Your recovery kit" }).click();
  // A wrong passphrase must be turned down and must leave the way open for a second try with the
  // same file.
  await there.getByLabel("Passphrase").fill("wrong passphrase");
  const restore = fileOf(there, "Recovery kit");
  await restore.setInputFiles(kit);
  await expect(there.getByText("❌ Restore rejected: Invalid passphrase")).toBeVisible();
  await there.getByLabel("Passphrase").fill(passphrase);
  await restore.setInputFiles(kit);
  await expect(there.getByText(/re-sealed 4 Vault credential\(s\) on this computer/)).toBeVisible();

  model.say("Good morning, Ana.");
  await expect(composer(there)).toBeVisible();
  await send(there, "Good morning");
  await expect(messages(there).getByText("Good morning, Ana.")).toBeVisible();
  // The key was never entered on this installation, so finding it in the request shows that it
  // came out of the kit and is in use.
  expect(model.requests.at(-1)?.headers["authorization"]).toBe("Bearer sk-test");
  const restored = await findAgent(there);
  // The vault must give back the plain password, here Bank-4711, and not just list the entry.
  expect(await restored.evaluate((browserAgent) => browserAgent.revealVaultSecret("Bank"))).toBe("Bank-4711");

  // The page goes first, then the host, and the home folder last, because a running host still
  // uses it.
  await context.close();
  await second.end("SIGTERM");
  rmSync(home, { recursive: true, force: true });
  rmSync(kit);
});

test("after the vault's key is lost, the kit brings back all that it has sealed", async ({ page, studio, model }) => {
  await studio.open(page);
  await openPrivacy(page);
  const saving = page.waitForEvent("download");
  await page.getByRole("button", { name: "Save a recovery kit" }).click();
  const kit = join(tmpdir(), `${randomUUID()}.json`);
  await (await saving).saveAs(kit);
  // The kit has been saved by now. SIGKILL gives the host no chance to tidy up or write on its way
  // out, and both key files are removed from the data folder, which is the parent of the projects
  // folder.
  await studio.restart("SIGKILL", async () => {
    for (const file of ["vault.key", "vault.key.last-good"]) rmSync(join(studio.projectsFolder, "..", file));
  });
  await page.reload();
  await send(page, "Good morning");
  // With its key gone the vault can't yield the provider's key, so the chat points to the kit. No
  // model reply is queued for this message.
  await expect(messages(page).getByText("Your recovery kit brings everything back: Settings, Privacy.")).toBeVisible();

  await openPrivacy(page);
  await fileOf(page, "Recovery kit").setInputFiles(kit);
  // No sites were stored in this test, so the one secret is the provider's key.
  await expect(page.getByText(/re-sealed 1 Vault credential\(s\) on this computer/)).toBeVisible();
  model.say("Good morning, Ana.");
  await send(page, "Good morning");
  await expect(messages(page).getByText("Good morning, Ana.")).toBeVisible();
  rmSync(kit);
});

test("chats, bots, what they keep and the settings open on a second computer, and replace nothing there unasked", async ({ page, studio, model, models, program, browser }) => {
  // Large enough for a file of its own.
  const picture = `data:image/png;base64,${Buffer.alloc(3000, "tea").toString("base64")}`;
  // The bot's files lie beside the projects folder, in a folder named after the bot's id.
  const files = join(studio.projectsFolder, "../bots/tea_clerk");
  mkdirSync(files, { recursive: true });
  const clip = join(files, "botvoice_default-90a90a48e23dcc51.wav");
  writeFileSync(clip, "Good morning");
  // The voice points to a path on this computer and the picture stands in the record itself. Both
  // have to arrive as files in the bot's folder on the second computer.
  const clerk = {
    voiceProfile: { referenceAudioUrl: `/api/bridge/media?path=${encodeURIComponent(clip)}` },
    id: "tea_clerk", name: "Tea Clerk", systemPrompt: "You sell tea.", stateMarkdown: "Ana likes oolong.", isSelfProgrammed: true, pinnedToSidebar: true, customAvatarUrl: picture,
  };
  // The bot is stored once and later changes to it survive a reload. The settings are written on
  // every load, but just the owner's name is added to what is there.
  await page.addInitScript((bot) => {
    localStorage["daravor_bot_store_v1"] ??= JSON.stringify({
      bots: [bot], deletedBotIds: [], activeBotId: bot.id, gameProfiles: [], activeGameProfileId: "", autoSwitchGameProfiles: false, ps5ConsoleIp: "", nfcBindings: [],
    });
    localStorage["daravor_studio_char_tea_clerk"] = "cartoon_3d";
    localStorage["vyra_bot_settings_v1"] = JSON.stringify({ ...JSON.parse(localStorage["vyra_bot_settings_v1"] as string), ownerName: "Ana" });
  }, clerk);
  await studio.open(page);
  // The project is made in the host, behind the page's back, so the page is loaded again to take
  // it in.
  await callHost(page, "projectsCreate", { name: "Waxwing Candles" });
  await page.reload();
  // Lets the writing of the price pass as something the owner asked for, so no approval stands in
  // the way.
  model.answerSecondLook = () => ({ asked: true });
  model.say(replyWith({ tool: "db_upsert_record", collection: "prices", record: { id: "oolong", price: 9.5 } })).say("Noted.");
  await send(page, "Keep in mind that oolong costs 9.50");
  await expect(messages(page).getByText("Noted.")).toBeVisible();
  // Puts an early message straight into the host's store of older messages. The page doesn't hold
  // it, so it shows later whether the saved file includes that store too.
  await callHost(page, "chatColdAppend", {
    sessionId: await page.evaluate(() => localStorage["vyra_bot_active_session_id"] as string), capsules: [],
    messages: [{ id: "early", role: "user", content: "What is oolong?", timestamp: 1 }],
  });
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Privacy" }).click();
  const saving = page.waitForEvent("download");
  await page.getByRole("button", { name: "Save chats, bots and settings", exact: true }).click();
  const file = join(tmpdir(), `${randomUUID()}.json`);
  await (await saving).saveAs(file);
  // The picture must be in the file in full, since a mere path would lead nowhere on another
  // computer.
  expect(readFileSync(file, "utf8")).toContain(picture);
  expect(readFileSync(file, "utf8")).toContain('"waxwing_candles/waxwingcandles::tea_clerk');

  const home = mkdtempSync(join(tmpdir(), "studio-second-"));
  const second = await startHostProcess({ program, home, chromiumFlags: [] });
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  const there = await context.newPage();
  // This installation already has an owner, Friend. The differing name is something to be
  // replaced, so the dialog has to list it before anything is brought back.
  await there.addInitScript((baseUrl) => {
    const providers = { openai: { baseUrl, apiKey: "sk-test", defaultModel: "gpt-5.4" } };
    localStorage["vyra_bot_settings_v1"] ??= JSON.stringify({ hasCompletedOnboarding: true, ownerName: "Friend", activeProvider: "openai", activeModel: "gpt-5.4", providers });
  }, `${models.addresses.openai}/v1`);
  await there.goto(second.openingAddress);
  await there.getByRole("button", { name: "Settings" }).click();
  await there.getByRole("tab", { name: "Privacy" }).click();
  const open = fileOf(there, "Chats, bots and settings");
  await open.setInputFiles(file);
  await expect(there.getByRole("dialog", { name: "Bring these back?" })).toContainText(/1 project \(Waxwing Candles\), 1 chat .*Tea Clerk.*owner name/);
  await there.getByRole("button", { name: "Bring back" }).click();
  await expect(there.getByText(/^✅ .*Tea Clerk.* came back\.$/)).toBeVisible();
  expect(await there.evaluate(() => localStorage["daravor_studio_char_tea_clerk"] as string)).toBe("cartoon_3d");
  expect(readdirSync(join(home, "projects"))).toEqual(["waxwing-candles"]);
  // Sorting makes the order certain, with avatar before botvoice. The picture that was text in the
  // bot's record is now a PNG file.
  expect(readdirSync(join(home, "bots/tea_clerk")).sort()).toEqual([expect.stringMatching(/^avatar-.*\.png$/), expect.stringMatching(/^botvoice_default-.*\.wav$/)]);
  // Opening the same file twice must add nothing, neither a second project nor a second chat.
  await open.setInputFiles(file);
  await expect(there.getByText("✅ All that the file holds is here already.")).toBeVisible();

  const chat = there.getByRole("button", { name: /^Keep in mind that oolong/ }).first();
  await chat.click();
  await expect(messages(there).getByText("Noted.")).toBeVisible();
  // A chat that was deleted here is not the same as one that was never here: the next opening of
  // the file must ask about it in a dialog of its own.
  await chat.press("Delete");
  await expect(chat).toBeHidden();
  await there.reload();
  await there.getByRole("button", { name: "Settings" }).click();
  await there.getByRole("tab", { name: "Privacy" }).click();
  await open.setInputFiles(file);
  await there.getByRole("dialog", { name: "Bring back what you have deleted?" }).getByRole("button", { name: "Bring back" }).click();
  await chat.click();
  await expect(messages(there).getByText("Noted.")).toBeVisible();
  // Scrolling up must fetch the early message as well, so the older part of the chat came back
  // after the deletion too.
  await scrollUpTo(there, "What is oolong?");

  await there.reload();
  await there.getByRole("button", { name: "Tea Clerk" }).first().click();
  // The model asks for the records, and the studio's answer to that goes into the next request,
  // the one examined below.
  model.say(replyWith({ tool: "db_query_records", collection: "prices" })).say("It costs 9.50.");
  await send(there, "What does oolong cost?");
  await expect(messages(there).getByText("It costs 9.50.")).toBeVisible();
  // The brace matters: the question and the reply speak of 9.50 or of no price, while "9.5}" is
  // the end of the stored record itself.
  expect(lastRequest(model)).toContain("9.5}");
  expect(lastRequest(model)).toContain("Ana likes oolong.");
  await context.close();
  await second.end("SIGTERM");
  rmSync(home, { recursive: true, force: true });
  rmSync(file);
});

test("while the data folder is gone the owner reads it at once, and what he writes is saved when it is back", async ({ page, studio, model }) => {
  const home = join(studio.projectsFolder, "..");
  // Queues the reply before sending, and uses a different word for each round so that the two
  // exchanges can be told apart.
  const talk = async (word: string) => {
    model.say(`Morning ${word}.`);
    await send(page, `Good morning ${word}`);
    await expect(messages(page).getByText(`Morning ${word}.`)).toBeVisible();
  };
  await studio.open(page);
  await talk("one");
  // The folder is moved away under a running studio, as when a disk is disconnected.
  renameSync(home, `${home}-away`);
  const warning = page.getByText(`The studio's data folder ${home} is gone. Put it back, or connect its disk again.`);
  await expect(warning).toBeVisible();
  // The conversation must go on although nothing can be written. This exchange is the one that has
  // to reach the disk later.
  await talk("two");
  await expect(page.getByText("Your chats can't be saved at the moment:")).toBeVisible();
  // Parts of the studio may have made folders there.
  cpSync(`${home}-away`, home, { recursive: true });
  // Copying merges with folders that are there already, whereas renaming onto a folder with
  // content would fail. The other copy goes once all is back in place.
  rmSync(`${home}-away`, { recursive: true });
  await expect(page.getByText("can't be saved at the moment")).toBeHidden();
  await expect(warning).toBeHidden();
  // Both warnings are gone, so the second exchange must be on disk by now. A killed host can't
  // save it while closing.
  await studio.restart("SIGKILL");
  // Empties the browser's own storage, so the chat can be read back only from the data folder.
  await page.evaluate(() => localStorage.clear());
  await studio.open(page);
  await page.getByText("Good morning one").first().click();
  await expect(messages(page).getByText("Morning two.")).toBeVisible();
});
