/*
 * Runs the studio in a browser whose microphone plays a recording, and goes through the controls
 * for hearing replies and for talking. The model's replies are queued before the messages that use
 * them up, so the order of `say` and of the sends belongs together. The first test moves from the
 * download question to the ways of silencing a reply, the second from a refused microphone to
 * clicking and holding.
 */
import { resolve } from "node:path";
import { chromiumForTests } from "../world/chromium-for-tests.ts";
import { callHost } from "./call-host.ts";
import { messages, send } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

const recording = resolve("tests/world/speech/run-the-checks.wav");
test.use({
  // The light browser lets everybody listen.
  launchOptions: async ({ launchOptions }, provide) =>
    provide({ ...launchOptions, executablePath: chromiumForTests(), args: [...(launchOptions.args ?? []), "--use-fake-device-for-media-stream", `--use-file-for-fake-audio-capture=${recording}`] }),
});

test("the owner is asked once for a natural voice, and silences it after the reply has ended", async ({ page, studio, model, speechModels }) => {
  // Twelve sentences keep the speech going long enough for the Stop button to be seen and used.
  const story = Array.from({ length: 12 }, (_, index) => `This is sentence number ${index} of the story.`).join(" ");
  await studio.open(page);
  // A stalled download stays open, which leaves time to press Cancel. The fault is lifted before
  // the second try, which has to finish and take the question away.
  speechModels.fault = "stalls";
  model.say("Hello there.").say(story).say(story).say(story).say("Quiet now.");
  await send(page, "Hi");
  const question = page.getByRole("article").filter({ hasText: "reads replies aloud" });
  await question.getByRole("button", { name: /^Download \d+ MB/ }).click();
  await question.getByRole("button", { name: "Cancel" }).click();
  speechModels.fault = "none";
  await question.getByRole("button", { name: /^Download \d+ MB/ }).click();
  await expect(question).toBeHidden();

  const stop = page.getByRole("button", { name: "Stop speaking" });
  const silenceForGood = async () => {
    await page.getByRole("button", { name: "Voice Mode: Summary" }).click();
    await page.getByRole("menuitemcheckbox", { name: "Silent" }).click();
  };
  // `silenceForGood` must come last: it changes the voice mode, and a later round would wait in
  // vain for the Stop button.
  for (const silence of [() => page.keyboard.press("Escape"), () => stop.click(), silenceForGood]) {
    await send(page, "Tell me a story");
    await expect(stop).toBeVisible();
    await silence();
    await expect(stop).toBeHidden();
  }
  await page.reload();
  await send(page, "And now?");
  await expect(messages(page).getByText("Quiet now.")).toBeVisible();
  await expect(page.getByRole("button", { name: "Voice Mode: Silent" })).toBeVisible();
  await expect(stop.or(question)).toBeHidden();
});

test("what the owner says becomes a message: after a click, or while he holds the button", async ({ page, context, studio, model }) => {
  await studio.open(page);
  const talk = page.getByRole("button", { name: /^Talk/ });
  // With the speech model in place, the missing permission is all that the first click can fail
  // on.
  await callHost(page, "speechModelDownload", "whisper");
  await talk.click();
  await expect(page.getByText("The browser doesn't let the studio use the microphone.")).toBeVisible();

  await context.grantPermissions(["microphone"]);
  model.say("All have passed.", { to: "run the checks" }).say("They still pass.");
  await talk.click();
  await expect(page.getByText("Listening", { exact: true })).toBeVisible();
  await expect(messages(page).getByText("run the checks.")).toBeVisible();
  await page.getByRole("button", { name: "Stop listening" }).click();
  await expect(messages(page).getByText("All have passed.")).toBeVisible();

  await talk.hover();
  await page.mouse.down();
  await expect(page.getByText("Listening", { exact: true })).toBeVisible();
  // The button is held for three seconds so that the recorded words are captured before the
  // release ends the listening.
  await page.waitForTimeout(3000);
  await page.mouse.up();
  await expect(messages(page).getByText("They still pass.")).toBeVisible();
  await expect(talk).toBeVisible();
});
