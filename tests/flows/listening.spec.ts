/*
 * Plays a recording into the browser's microphone, or attaches it as a file, and checks what the
 * studio makes of the words. The setup before each test opens the studio and downloads the speech
 * model through the host, and two tests then take one of these away: the model, or the host
 * itself. Since the recording repeats, the tests with an open microphone must cope with the same
 * words coming more than once.
 */
import { resolve } from "node:path";
import { startModelRepository } from "../world/speech/model-repository.ts";
import { callHost } from "./call-host.ts";
import { attachments, composer, messages } from "./chat-screen.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

/** In it, somebody says "Run the checks", and then nothing for a while. The microphone hears it again and again. */
const recording = resolve("tests/world/speech/run-the-checks.wav");
/**
 * The waits below are counted in passes of the recording, so this has to change along with the
 * file.
 */
const recordingMs = 6100;
/**
 * The first flag puts a made-up device in place of the microphone, the second grants the
 * permission without asking, and the third names the sound it plays.
 */
const fakeMicrophone = ["--use-fake-device-for-media-stream", "--use-fake-ui-for-media-stream", `--use-file-for-fake-audio-capture=${recording}`];

// The flags are added to the arguments already there, because a plain new list would drop those.
test.use({ launchOptions: ({ launchOptions }, provide) => provide({ ...launchOptions, args: [...(launchOptions.args ?? []), ...fakeMicrophone] }) });
// The studio comes first, since the host is called through its open page.
test.beforeEach(async ({ page, studio }) => {
  await studio.open(page);
  await callHost(page, "speechModelDownload", "whisper");
});

test("a muted microphone hears nothing until it is open again", async ({ page, model }) => {
  // Each sentence heard may become a message that uses up a reply, and how many come depends on
  // timing, so there are more than one pass needs.
  for (let count = 0; count < 9; count++) model.say("Fine.");
  const spoken = messages(page).getByText("run the checks.");
  await page.getByRole("button", { name: "Talk" }).click();
  await expect(spoken.first()).toBeVisible();
  await page.getByRole("button", { name: "Mute", exact: true }).click();
  // What was said before may still be on its way.
  await page.waitForTimeout(recordingMs);
  // Counted only after a full pass, so that late words are in it. The wait that follows is 6100 ×
  // 1.5 = 9150 ms, long enough for the words to come round again while muted.
  const count = await spoken.count();
  await page.waitForTimeout(recordingMs * 1.5);
  expect(await spoken.count()).toBe(count);
  await page.getByRole("button", { name: "Unmute" }).click();
  await expect(spoken).toHaveCount(count + 1);
});

test("nobody else in the room answers the studio's question", async ({ page, model }) => {
  // What is said before the first question stands there is no answer to it.
  for (let count = 0; count < 9; count++) model.say("Shall I run all of them?");
  await page.getByRole("button", { name: "Talk" }).click();
  await expect(page.getByText("Was that you? Then say “Hey Oriwen, run the checks”.")).toBeVisible();
  // The question is still the last message, so the words heard after it were not sent as an
  // answer.
  await expect(messages(page).getByRole("article").last()).toContainText("Shall I run all of them?");
});

test("the model reads what is said in an attached recording", async ({ page, model }) => {
  model.say("Fine.");
  await attachments(page).setInputFiles(recording);
  await expect(page.getByText("• Ready")).toBeVisible();
  await composer(page).fill("What does she say?");
  await composer(page).press("Enter");
  await expect(messages(page).getByText("Fine.")).toBeVisible();
  expect(lastRequest(model)).toContain("run the checks.");
});

test("the studio offers to hear an attached recording where it can't yet", async ({ page }) => {
  // Takes back the download made before each test.
  await callHost(page, "speechModelRemove", "whisper");
  await attachments(page).setInputFiles(recording);
  await expect(page.getByText("To understand what is said in “run-the-checks.wav”")).toBeVisible();
  await page.getByRole("button", { name: /^Download \d+ MB$/ }).click();
  await expect(page.getByText("• Ready")).toBeVisible();
  await expect(page.getByText("To understand what is said")).toHaveCount(0);
});

test("without a host, the browser itself understands what is said, once the owner has downloaded that", async ({ page }) => {
  const repository = await startModelRepository();
  // Requests for the public model host are answered by the local repository under the same path,
  // so nothing is fetched from the network.
  await page.context().route("https://huggingface.co/**", async (route) => {
    const { pathname } = new URL(route.request().url());
    await route.fulfill({ response: await route.fetch({ url: repository.address + pathname }) });
  });
  // The page learns of its host from this tag. Without it, the browser has to do the listening by
  // itself.
  await page.route(page.url(), async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: (await response.text()).replace(/<meta name="daravor-host-socket"[^>]*>/, "") });
  });
  // Both routes touch only later requests, so the page has to be loaded anew.
  await page.reload();
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Voice" }).click();
  const listening = page.getByRole("region", { name: "Listening" });
  await listening.getByRole("button", { name: "Download" }).click();
  await expect(listening.getByRole("button", { name: "Remove" })).toBeVisible();
  await page.keyboard.press("Escape");
  // With the repository closed before the next load, the model can only come from what the browser
  // has kept.
  await repository.close();

  await page.reload();
  await page.getByRole("button", { name: "Talk" }).click();
  // It waits there for a model, which a browser without a host hasn't got either.
  await expect(page.getByPlaceholder("Message")).toHaveValue(/run the checks\./);
});
