import { readFileSync } from "node:fs";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("a file that was saved for him stands below the answer, to look at and to take along", async ({ page, studio, model }) => {
  await studio.open(page);
  model.say(replyWith({ tool: "navigate", url: "http://members.test/reports" })).say(replyWith({ tool: "harvest_structured_web_data" })).say("All of it is saved.");
  await send(page, "Save the reports at members.test as a file");
  await messages(page).getByRole("button", { name: /members\.test .+\.csv/ }).click();
  const [file] = await Promise.all([page.waitForEvent("download"), page.getByRole("dialog").getByRole("button", { name: "Download" }).click()]);
  expect(readFileSync(await file.path(), "utf8").trim().split("\n")).toHaveLength(10);
});

test("a letter that he wants as a file needs no project, and one that is written in a project stands below the answer as well", async ({ page, studio, model }) => {
  await studio.open(page);
  const letter = (words: string) => replyWith({ tool: "write_code_file", filePath: "Brief Krause.md", content: `# Lieber Herr Krause\n\n${words}` });
  const files = messages(page).getByRole("button", { name: /Brief Krause\.md/ });
  const read = async (words: string, place: number) => {
    await files.nth(place).click();
    await expect(page.getByRole("dialog")).toContainText(words);
    await page.keyboard.press("Escape");
  };
  model.say(letter("bis Freitag.")).say("Der Brief ist fertig.");
  await send(page, "Schreib Krause einen Brief, als Datei");
  await waitForReply(page, "Der Brief ist fertig.");
  await read("bis Freitag.", 0);
  await expect(page.getByRole("button", { name: "Projects" })).toBeVisible();

  model.say(replyWith({ tool: "create_coding_project", name: "Konfetti" })).say(letter("bis Montag.")).say("Auch im Projekt.");
  await send(page, "Mach ein Projekt daraus");
  await waitForReply(page, "Auch im Projekt.");
  await read("bis Montag.", 1);
});
