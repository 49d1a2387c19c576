import { readFileSync } from "node:fs";
import { messages, send } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("a file that was saved for him stands below the answer, to look at and to take along", async ({ page, studio, model }) => {
  await studio.open(page);
  model.say(replyWith({ tool: "navigate", url: "http://members.test/reports" })).say(replyWith({ tool: "harvest_structured_web_data" })).say("All of it is saved.");
  await send(page, "Save the reports at members.test as a file");
  await messages(page).getByRole("button", { name: /members\.test .+\.csv/ }).click();
  const [file] = await Promise.all([page.waitForEvent("download"), page.getByRole("dialog").getByRole("button", { name: "Download" }).click()]);
  expect(readFileSync(await file.path(), "utf8").trim().split("\n")).toHaveLength(10);
});
