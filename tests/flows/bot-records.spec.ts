/*
 * Drives two windows, a killed host and a fresh browser context against one scripted model, to
 * show that a record a bot keeps is found wherever it is asked for later. Each prompt uses up two
 * scripted replies: a tool call, then the closing words. The request that the model got last
 * carries the result of that tool call, so the assertions read it there.
 */
import { messages, send } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

test("what a bot keeps shows in other windows at once, and is there after the host was killed", async ({ browser, page, context, studio, model }) => {
  const query = replyWith({ tool: "db_query_records", collection: "prices" });
  await studio.open(page);
  const other = await context.newPage();
  await other.goto(page.url());
  model.say(query).say("Nothing yet.");
  await send(other, "What do my teas cost?");
  await expect(messages(other).getByText("Nothing yet.")).toBeVisible();
  expect(lastRequest(model)).toContain("Nothing was kept so far");

  model.answerSecondLook = () => ({ asked: true });
  model.say(replyWith({ tool: "db_upsert_record", collection: "prices", record: { id: "oolong", price: 9.5 } })).say("Noted.");
  await send(page, "Keep in mind that oolong costs 9.50");
  await expect(messages(page).getByText("Noted.")).toBeVisible();
  expect(lastRequest(model)).toContain("Saved");
  model.say(query).say("It costs 9.50.");
  await send(other, "And now?");
  await expect(messages(other).getByText("It costs 9.50.")).toBeVisible();
  // The visible reply is scripted and says nothing about the store. The price was written as the
  // number 9.5, so in JSON it ends as "9.5}", unlike the "9.50" of the prompts.
  expect(lastRequest(model)).toContain("9.5}");

  await studio.restart("SIGKILL");
  // A new context shares no local storage with the first one, so the record can't come from the
  // state of the first browser.
  const otherBrowser = await (await browser.newContext()).newPage();
  await studio.open(otherBrowser);
  model.say(query).say("Still 9.50.");
  await send(otherBrowser, "What does oolong cost?");
  await expect(messages(otherBrowser).getByText("Still 9.50.")).toBeVisible();
  expect(lastRequest(model)).toContain("9.5}");
});
