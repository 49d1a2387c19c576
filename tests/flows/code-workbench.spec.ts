/*
 * Drives the workbench on real folders and judges it mostly by what ends up on disk. `makeTeaShop`
 * lays out a project, the page opens it, and `finder` and `code` reach a file and its editor by
 * their accessible names. The first test follows the owner from editing to the check before going
 * live, the second lets the model repair its own edit, and the third keeps two projects apart
 * while a task runs. Saving and writing happen outside the test's own process, so files are mostly
 * polled until they change.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { makeTeaShop } from "../world/projects/tea-shop.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { openDockTab, openFolder, openProject } from "./open-project.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const plan = "# Delivery\n\n## Parcels\n\n- [ ] New file `src/parcels.ts`\n- [ ] Change `package.json`\n";
/**
 * Taking the other side leaves just `packs = 2` of this block.
 */
const conflict = "\n<<<<<<< HEAD\nexport const packs = 1;\n=======\nexport const packs = 2;\n>>>>>>> other\n";
/**
 * Put together at run time from `ghp_` and 24 characters, so this source holds no whole token.
 */
const leaked = `export const key = "ghp_${"a1".repeat(12)}";\n`;

const finder = (page: Page) => page.getByRole("combobox", { name: "Open a file" });
/**
 * The name is matched from its start only, so a group may carry more words after the file name.
 */
const code = (page: Page, file: string) => page.getByRole("group", { name: new RegExp(`^${file}`) });

test("the owner opens his folder, edits its code by keyboard, takes over planned files and sees what stands against going live", async ({ page, studio, model }) => {
  const folder = makeTeaShop(join(studio.projectsFolder, "tea"));
  const read = (file: string) => readFileSync(join(folder, file), "utf8");
  // The byte order mark and the mixed line ends are there to be kept: a save must not lose the
  // mark or turn the first `\r\n` into something else.
  writeFileSync(join(folder, "merge.ts"), `\uFEFFconst tea = 1;\r\n${conflict}${leaked}`);
  // As a search pattern, `costs $5 (now)` would not match itself, since `$` and the brackets have
  // a meaning there. The name must therefore be taken literally when a single test is run. The
  // second test throws, so that both outcomes appear.
  writeFileSync(join(folder, "shop.test.js"), 'import { test } from "node:test";\ntest("costs $5 (now)", () => {});\ntest("is open", () => { throw new Error("closed"); });\n');
  model.say(`Here it is.\n<vyra_plan title="Delivery">${plan}</vyra_plan>`);
  await studio.open(page);
  await page.getByRole("button", { name: "Projects" }).click();
  await page.getByText("A folder I have").click();
  // The home folder is turned down with a reason, and no project is opened from it.
  await page.getByLabel("Folder").fill("~");
  await page.getByRole("button", { name: "Open folder" }).click();
  await expect(page.getByRole("dialog")).toContainText("holds far more than one project");
  await openFolder(page, folder);
  await send(page, "Plan the delivery");
  await expect(messages(page)).toContainText("Here it is.");

  await page.getByRole("button", { name: "More" }).last().click();
  await page.getByRole("menuitem", { name: "Workbench" }).click();
  await page.getByRole("tab", { name: "Files" }).click();
  await finder(page).fill("pric");
  await finder(page).press("Enter");
  await expect(code(page, "prices.ts")).toContainText("discount");
  // Typed without a click: choosing the file must already have put the caret at its very start, or
  // the match below fails.
  await page.keyboard.type("// Per pack\n");
  await page.keyboard.press("Control+s");
  await expect.poll(() => read("prices.ts")).toMatch(/^\/\/ Per pack\nexport interface Tea/);
  // Comes after the save has reached the disk, so the editor holds no unsaved text and can take
  // over what another program wrote.
  writeFileSync(join(folder, "prices.ts"), `// From another program\n${read("prices.ts")}`);
  await expect(code(page, "prices.ts")).toContainText("From another program");

  await finder(page).fill("merge");
  await finder(page).press("Enter");
  await expect(code(page, "merge.ts")).toBeVisible();
  // Conflict markers that are still in the text block saving.
  await expect(page.getByRole("button", { name: "Save", exact: true })).toBeDisabled();
  await page.getByRole("button", { name: "Take other" }).click();
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await expect(page.getByText("GitHub Personal Access Token Detected")).toBeVisible();
  // The warning about the token does not hold the save back. The file keeps its mark and first
  // line end, and of the conflict only the other side is left.
  expect(read("merge.ts")).toMatch(/^\uFEFFconst tea = 1;\r\n\r?\nexport const packs = 2;\r?\nexport const key/);

  await code(page, "merge.ts").press("Enter");
  await page.keyboard.press("Control+z");
  await expect(page.getByText("was changed twice")).toBeVisible();
  await page.getByRole("button", { name: "Take my changes back" }).click();

  await finder(page).fill("shop.test");
  await finder(page).press("Enter");
  for (const [name, outcome] of [["costs $5 (now)", "“costs $5 (now)” passed."], ["is open", "“is open” failed: error: 'closed'"]] as const) {
    await page.getByRole("button", { name: "Tests in this file" }).click();
    await page.getByRole("menuitem", { name }).click();
    await expect(page.getByText(outcome)).toBeVisible();
  }

  for (const file of ["src/parcels.ts", "package.json"]) {
    await page.getByRole("tab", { name: "Waiting changes" }).click();
    await page.getByRole("listitem").filter({ hasText: file }).getByRole("button", { name: "Draft" }).click();
    await expect(code(page, file)).toBeVisible();
  }
  // Opening drafts writes nothing into the folder, and neither does the question that follows; the
  // file appears after "Take over".
  expect(existsSync(join(folder, "src/parcels.ts"))).toBe(false);
  await page.getByRole("tab", { name: "Waiting changes" }).click();
  await page.getByRole("button", { name: "Take all over" }).click();
  const question = page.getByRole("dialog", { name: "Take these files over?" });
  await expect(question).toContainText(/^Take these files over\?package.json: programs/);
  expect(existsSync(join(folder, "src/parcels.ts"))).toBe(false);
  await question.getByRole("button", { name: "Take over" }).click();
  await expect(page.getByText("Applied 2 file(s) atomically to workspace (Checkpoint")).toBeVisible();
  expect(read("src/parcels.ts")).toContain("Staged Draft for src/parcels.ts");

  await page.getByRole("tab", { name: "Before going live" }).click();
  await page.getByRole("button", { name: "Check the project" }).click();
  await expect(page.getByText("Not ready to go live")).toBeVisible();
  await expect(page.getByText('one letter away from the well-known package "express"').first()).toBeVisible();
  await page.getByRole("button", { name: "Show", exact: true }).first().click();
  // The first finding leads to the file with the token in it.
  await expect(code(page, "merge.ts")).toBeVisible();
});

test("the model on the owner's computer mends a file at its second try, once the compiler has told what the first one broke", async ({ page, studio, model, models }) => {
  const folder = makeTeaShop(join(studio.projectsFolder, "tea"));
  const head = "export function discounted(cents: number): number {\n  return Math.round(cents * (1 - discount));";
  // `broken` returns a string where `head` returned a number. That is valid within the function
  // itself, so the error shows up at a caller. `sound` goes back to a number and halves the
  // discount by turning `1 - discount` into `1 - discount / 2`.
  const [broken, sound] = [head.replace("): number", "): string").replace("Math.round(cents * (1 - discount))", "`${cents}`"), head.replace("1 - discount", "1 - discount / 2")];
  const edit = (searchBlock: string, replaceBlock: string) => JSON.stringify({ action: "apply_search_replace", searchBlock, replaceBlock });
  await page.addInitScript((ollamaEndpoint) => {
    // An init script runs at each load, and `??=` leaves an address that is already stored as it
    // is.
    localStorage["daravor_local_host_v1"] ??= JSON.stringify({ ollamaEndpoint });
  }, models.addresses.ollama);
  model
    .say(replyWith({ tool: "run_vyra_coder_milestone", milestoneTitle: "Halve the discount", filePath: "prices.ts" }))
    .say(edit(head, broken))
    .say(edit(broken, sound))
    .say("The discount is halved.");
  await studio.open(page);
  await openProject(page, folder);
  await send(page, "Let the local coder halve the discount");
  await waitForReply(page, "The discount is halved.");
  expect(readFileSync(join(folder, "prices.ts"), "utf8")).toContain(sound);
  // Counted from 0, request 2 is the one after the first edit, so it must carry the compiler's
  // complaint about `checkout.ts`.
  expect(JSON.stringify(model.requests[2]?.body)).toContain("checkout.ts:");
  expect(lastRequest(model)).toContain("passed tsc --noEmit on attempt #2");
});

test("the workbench goes with the owner to another project, while the task that runs stays in its own", async ({ page, studio, model }) => {
  const [tea, oak] = ["tea", "oak"].map((name) => makeTeaShop(join(studio.projectsFolder, name))) as [string, string];
  const read = (folder: string, file: string) => readFileSync(join(folder, file), "utf8");
  const before = read(tea, "prices.ts");
  let goOn = () => {};
  // The promise runs its function at once, so `goOn` already resolves it when the script is set
  // up. Until it is called, the model's first reply is held back.
  const thinksUntil = new Promise<void>((resolve) => void (goOn = resolve));
  model.say(replyWith({ tool: "write_code_file", filePath: "notes.md", content: "Tea" }), { thinksUntil }).say("The note is written.");
  await studio.open(page);
  await openProject(page, oak);
  // Opened last, tea is the current project when the task is sent.
  await openProject(page, tea);
  await send(page, "Write a note into the project");
  // The owner may switch only once the request is out; earlier, the task could still be given to
  // oak.
  await expect.poll(() => model.requests.length).toBe(1);

  await page.getByRole("button", { name: "Switch Project: tea" }).click();
  await page.getByRole("menuitemcheckbox", { name: "oak" }).click();
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "Workbench");
  await page.getByRole("tab", { name: "Files" }).click();
  await finder(page).fill("pric");
  await finder(page).press("Enter");
  await expect(code(page, "prices.ts")).toContainText("discount");
  await page.keyboard.type("// Oak\n");
  await page.keyboard.press("Control+s");
  await expect.poll(() => read(oak, "prices.ts")).toMatch(/^\/\/ Oak\n/);
  // Left unsaved on purpose while the task writes into tea: the switch back to work there must not
  // take this text or its target away.
  await page.keyboard.type("// Dearer\n");
  goOn();
  await expect.poll(() => existsSync(join(tea, "notes.md"))).toBe(true);
  await expect.poll(() => model.requests.length).toBe(2);
  await page.keyboard.press("Control+s");
  await expect.poll(() => read(oak, "prices.ts")).toMatch(/^\/\/ Oak\n\/\/ Dearer\n/);
  // Neither project got what was meant for the other.
  expect([read(tea, "prices.ts"), existsSync(join(oak, "notes.md"))]).toEqual([before, false]);
});
