/*
 * Takes one project from its first plan to its backup, with the model's replies scripted
 * beforehand. The replies carry tool calls, which the studio turns into files in the tea-shop
 * folder, and the checks compare those files with what the owner sees on screen. All steps share
 * one page, one folder and one queue of replies, so each builds on the state that the step before
 * it left behind.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

test("a project's plans, references and open choices are kept, and its owner sees how it stands", async ({ page, studio, model }) => {
  const folder = join(studio.projectsFolder, "tea-shop");
  const read = (file: string) => readFileSync(join(folder, file), "utf8");
  // Replies are taken in the order queued. The reference is captured in a second reply, after the
  // navigation of the first, and the closing sentence is what the test waits for.
  model
    .say(replyWith(
      { tool: "create_coding_project", name: "Tea Shop", description: "Sells tea." },
      { tool: "compile_three_plans", milestones: ["Cart", "Checkout"] },
      { tool: "set_task_checklist", stepId: "Cart", status: "done" },
      { tool: "enqueue_architecture_decision", question: "Where do orders go?", optionA: "SQLite", optionB: "Postgres" },
      { tool: "navigate", url: "http://shop.test/" },
    ))
    .say(replyWith({ tool: "capture_browser_reference", title: "Their shelf" }))
    .say("The plan stands.");
  await studio.open(page);
  await send(page, "Create a new app project Tea Shop, plan it, and save a note of how http://shop.test/ looks as their shelf");
  await waitForReply(page, "The plan stands.");
  // `[^]*` also spans line breaks, so this checks the order too: the description, then Cart
  // ticked, then Checkout still open.
  expect(read("MASTER_PLAN.md")).toMatch(/Sells tea\.[^]*\n- \[x\] Cart[^]*\n- \[ \] Checkout/);
  expect(read("ARCHITECTURE.md")).toMatch(/\*\*\[Their shelf\]\(docs\/references\/ref_\d+_Their_shelf\.png\)\*\*/);
  expect(readdirSync(join(folder, "docs/references"))).toHaveLength(1);

  await send(page, "Give me a sitrep");
  // No reply was queued for this message. Cart is done and Checkout isn't, which gives 1 of 2 and
  // makes Checkout the active task.
  await expect(messages(page)).toContainText("Roadmap progress: 1 of 2 milestones complete. Active task is Checkout");
  await page.getByRole("tab", { name: "Coding" }).click();
  await page.getByRole("button", { name: "SQLite" }).click();
  await expect(page.getByText("Where do orders go?")).toBeHidden();
  // Choosing SQLite hid the question, so the click on Postgres can work only if Undo has opened it
  // again.
  await page.getByRole("button", { name: "Undo" }).click();
  await page.getByRole("button", { name: "Postgres" }).click();
  await expect(page.getByText("Where do orders go?")).toBeHidden();

  await page.getByRole("button", { name: "Switch Project: Tea Shop" }).click();
  await page.getByRole("menuitem", { name: "All projects…" }).click();
  // A locator is looked up anew at each use, so this one still serves after the dialog was closed
  // and opened again.
  const screen = page.getByRole("dialog", { name: "Projects" });
  await screen.locator("input[type=file]").setInputFiles({ name: "colours.md", mimeType: "text/markdown", buffer: Buffer.from("Green.") });
  await screen.getByText("References (2)").click();
  await screen.getByRole("button", { name: "Delete Their shelf" }).click();
  await page.getByRole("dialog", { name: "Delete “Their shelf”?" }).getByRole("button", { name: "Delete" }).click();
  await expect(screen.getByText("References (1)")).toBeVisible();
  // The deletion must reach the disk as well: of the two references, just the uploaded file is
  // left, with a prefix before its name.
  expect(readdirSync(join(folder, "docs/references"))).toEqual([expect.stringMatching(/_colours\.md$/)]);

  await screen.getByRole("button", { name: "Close" }).click();
  // The owner's own edit is made straight in the file. The next tool call names no milestones, so
  // the new wording can reach TRUTH_PLAN.md only by way of this file.
  writeFileSync(join(folder, "MASTER_PLAN.md"), read("MASTER_PLAN.md").replace("- [ ] Checkout", "- [ ] Checkout with gift cards"));
  model.say(replyWith({ tool: "compile_three_plans" })).say("They are written anew.");
  await send(page, "I have changed the master plan. Write the other plans anew from it");
  await waitForReply(page, "They are written anew.");
  expect(read("TRUTH_PLAN.md")).toContain("Checkout with gift cards");
  model.say(replyWith({ tool: "compile_three_plans", milestones: ["Cart", "Checkout"], dropped: ["Checkout with gift cards"] })).say("They are out.");
  await send(page, "We need no gift cards after all. Take them out of the plan");
  await waitForReply(page, "They are out.");
  // The dash right after Checkout rules out the longer name with the gift cards, and Cart must
  // have kept its tick through both rewrites.
  expect(read("MASTER_PLAN.md")).toMatch(/- \[x\] Cart\b[^]*\n- \[ \] Checkout —/);

  // This ticks the second of two milestones, which moves the project to the Completed group opened
  // below.
  model.say(replyWith({ tool: "set_task_checklist", stepId: "Checkout", status: "done" })).say("All is done.");
  await send(page, "The checkout works, tick it off");
  await waitForReply(page, "All is done.");
  await page.getByRole("button", { name: "Switch Project: Tea Shop" }).click();
  await page.getByRole("menuitem", { name: "All projects…" }).click();
  await screen.getByText("Completed (1)").click();
  await screen.getByRole("button", { name: "Export Backup" }).click();
  await expect(screen.getByRole("status")).toContainText(/Backup with \d+ files saved as .+\.zip/);
});
