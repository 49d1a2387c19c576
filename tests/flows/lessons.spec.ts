/*
 * Checks what the studio carries over from earlier work into later prompts: a rule for one
 * website, and the mending of a script's error. Both tests line up the model's replies first, send
 * the owner's messages, and then look in the last request for what should be there or should not.
 * New chats keep the rule test honest, because a rule found there can't come from the conversation
 * itself.
 */
import { send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

test("what the owner says about a site is in every later prompt there, and on no other site", async ({ page, studio, model }) => {
  await studio.open(page);
  model.say(replyWith({ tool: "navigate", url: "http://office.test/list" })).say("It is open.");
  await send(page, "Open http://office.test/list");
  await waitForReply(page, "It is open.");
  // The reading is found by the message's exact words, so this key and the text sent below must
  // stay the same.
  model.readings = { "Always scroll up for older messages": { everyTime: { here: ["Always scroll up for older messages"] } } };
  model.say("I will.");
  await send(page, "Always scroll up for older messages");
  await waitForReply(page, "I will.");

  // The request is searched as JSON text, where a line break is a backslash and an n, hence the
  // doubled backslash.
  const rules = "[📌 USER-VERIFIED SITE RULES FOR office.test]:\\n- Always scroll up for older messages";
  await page.getByRole("button", { name: "New chat" }).first().click();
  // Three replies serve two messages: the first takes "Nothing new.", the second takes the
  // navigation and then "Three invoices."
  model.say("Nothing new.").say(replyWith({ tool: "navigate", url: "http://books.test/" })).say("Three invoices.");
  await send(page, "What is new there?");
  await waitForReply(page, "Nothing new.");
  expect(lastRequest(model)).toContain(rules);
  await page.getByRole("button", { name: "New chat" }).first().click();
  await send(page, "Open http://books.test/");
  await waitForReply(page, "Three invoices.");
  // This is the request made after the navigation, so the studio already stands on books.test when
  // the rule has to be missing.
  expect(lastRequest(model)).not.toContain("scroll up");

  await page.getByRole("button", { name: "Settings" }).first().click();
  await page.getByRole("tab", { name: "Learning" }).click();
  const known = page.getByRole("list", { name: "Your rules for websites" });
  // Address and rule are separate elements, and their texts are joined without a space.
  await expect(known).toContainText("office.test/listAlways scroll up for older messages");
  await known.getByRole("button", { name: "Remove the rule" }).click();
  await expect(known).toBeHidden();
});

test("how a script was mended is known when its error comes again", async ({ page, studio, model }) => {
  const run = { tool: "run_local_script", command: "node check.js" };
  // The first run fails because total is not defined. The edit turns log(total) into log(sum), and
  // the second run prints 3.
  model
    .say(replyWith(
      { tool: "create_coding_project", name: "Tea Shop" },
      { tool: "write_code_file", filePath: "check.js", content: "const sum = 3;\nconsole.log(total);\n" },
      run,
    ))
    .say(replyWith({ tool: "apply_surgical_edit", filePath: "check.js", searchBlock: "log(total)", replaceBlock: "log(sum)" }, run))
    .say("It passes.");
  await studio.open(page);
  await send(page, "Build a little check for my tea shop and run it until it passes");
  await waitForReply(page, "It passes.");

  // Another file with the same undefined name gives the same error, so the earlier mending has to
  // be found by the error and not by the file.
  model
    .say(replyWith({ tool: "write_code_file", filePath: "other.js", content: "console.log(total);\n" }, { ...run, command: "node other.js" }))
    .say("The same mistake.");
  await send(page, "Write another check, and run it");
  await waitForReply(page, "The same mistake.");
  expect(lastRequest(model)).toMatch(/The same error was mended before.*console\.log\(total\);\W+ became \W+console\.log\(sum\);/);
});
