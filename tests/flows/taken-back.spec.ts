/*
 * Checks that changes to a project's files can be taken back, whether the owner says so in the
 * chat or uses the Checkpoints tab. Each test writes a small site to disk, lets something change
 * it, undoes that, and compares both the page shown in the dock and the bytes on disk. The model
 * follows a script: replies are queued with say before the message that uses them up, in order.
 * Several ways of changing a file share one test body, and two further tests cover a killed studio
 * and a computer without git.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { CodingProgram } from "../world/coding-program.ts";
import { callHost } from "./call-host.ts";
import { messages, send, waitForReply } from "./chat-screen.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { expectShown, showSection } from "./shown-pages.ts";
import type { Studio } from "./studio.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

/**
 * Price, hours and the last number stand on separate lines, so an edit to one leaves the others'
 * lines alone. "4 $" occurs once, so a search for it has one match. Expected contents are derived
 * from this text with replace, where the "$" at the end of "5 $" is taken literally because no
 * pattern character follows it.
 */
const prices = "<title>Prices</title>\n<h1>A cup: 4 $</h1>\n<p>Till six</p>\n<p>Mill Lane</p>\n<p>555</p>\n";
const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });
const dearer = { tool: "apply_surgical_edit", filePath: "prices.html", searchBlock: "4 $", replaceBlock: "5 $" };
const takeBack = { tool: "git_rollback_checkpoint" };

/** A site of two plain pages that the owner has brought along. */
async function openSite(page: Page, studio: Studio, { isCommitted = false } = {}): Promise<string> {
  const folder = join(studio.projectsFolder, "tea");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "index.html"), `<title>Tea</title><a href="prices.html">Prices</a>`);
  writeFileSync(join(folder, "prices.html"), prices);
  // Without isCommitted no git command runs here. The table of changes below asks for a commit,
  // since a worktree needs one to branch from.
  if (isCommitted) {
    // The name and email travel with each command, so the commit works on a machine where git has
    // no identity set up; without one, git refuses to commit.
    const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=Ann", "-c", "user.email=ann@shop.test", ...args], { cwd: folder });
    git("init", "--quiet");
    git("add", ".");
    git("commit", "--quiet", "-m", "The site");
  }
  await studio.open(page);
  await openProject(page, folder);
  return folder;
}

test("what the chat has changed in several steps goes back at a word, but for the owner's own line, and comes again from Checkpoints", async ({ page, studio, model }) => {
  const folder = await openSite(page, studio);
  await showSection(page, "Prices");
  // Reads the disk anew at each call, because both the studio and the test write to this file.
  const read = () => readFileSync(join(folder, "prices.html"), "utf8");
  // One message leads to two changing steps: the edit makes 4 $ into 5 $, then the script turns
  // "six" into "ten" and creates new.txt. Taking back must undo both, not just the last one.
  model.say(replyWith(dearer)).say(replyWith({ tool: "run_local_script", command: "sed -i 's/six/ten/' prices.html && echo new > new.txt" })).say("It costs 5 now.");
  await send(page, "A cup costs 5 $, and we are open till ten");
  await waitForReply(page, "It costs 5 now.");
  await expectShown(page, "Till ten");

  // These two writes are the owner's. The 555 line was left alone by the chat, so it can survive
  // beside the undo; new.txt was created by the chat and then overwritten, so removing it would
  // destroy his text.
  writeFileSync(join(folder, "prices.html"), read().replace("555", "777"));
  writeFileSync(join(folder, "new.txt"), "mine\n");
  model.say(replyWith(takeBack)).say("It is as before; new.txt stays.");
  await send(page, "No, take that back");
  await waitForReply(page, "It is as before; new.txt stays.");
  await expectShown(page, "A cup: 4 $");
  // Price and hours are back at "4 $" and "six", while 777 remains.
  expect(read()).toBe(prices.replace("555", "777"));
  // The model has to be told what was left alone, or it could claim that everything was undone.
  expect(lastRequest(model)).toContain("new.txt stays as it is");

  await openDockTab(page, "Checkpoints");
  // A checkpoint is named after the message that led to it, which is why the pattern holds the
  // start of the first message.
  await dock(page).getByRole("button", { name: /^Bring back: A cup costs 5/ }).click();
  await expect(dock(page).getByText(/^Brought back .*: prices\.html\.$/)).toBeVisible();
  // The chat's two changes are put back on top of the owner's line: 777, "5 $" and "ten" together.
  expect(read()).toBe(prices.replace("555", "777").replace("4 $", "5 $").replace("six", "ten"));
  await dock(page).getByRole("button", { name: /^Take back: A cup costs 5/ }).click();
  // Taking back a second time still respects the owner's new.txt and names it as left alone.
  await expect(dock(page).getByText(/new\.txt stays as it is: somebody has written in the same place since\.$/)).toBeVisible();
  await openDockTab(page, "App");
  await expectShown(page, "A cup: 4 $");
});

test.describe("taken back at a word is also what was changed by", () => {
  // Each entry turns "4 $" into "5 $" in prices.html by another route, so the loop below can check
  // them all alike. An entry must return with the App tab in view, as the page is looked at
  // straight afterwards.
  const changes: Record<string, (world: { page: Page; folder: string; studio: Studio; say: (...replies: string[]) => void }) => Promise<void>> = {
    "the board's field": async ({ page, say }) => {
      say(replyWith(dearer), "It costs 5 now.");
      await dock(page).getByRole("textbox", { name: /^What should change in Prices/ }).fill("5 $, please");
      await page.keyboard.press("Enter");
      await waitForReply(page, "It costs 5 now.");
    },
    "waiting changes that he has accepted": async ({ page, folder }) => {
      // Staging and accepting go straight to the host, without a chat message or a model reply, so
      // here no message of the owner stands behind the change.
      await callHost(page, "studioStageFile", { cwd: folder, relPath: "prices.html", proposedContent: prices.replace("4 $", "5 $") });
      await callHost(page, "studioAcceptStaged", { cwd: folder, approvalMode: "ask", humanApproved: true });
    },
    "work in a section's own folder, once it is merged": async ({ page }) => {
      await dock(page).getByRole("button", { name: "New worktree" }).click();
      await page.getByRole("menuitem", { name: "CODER-1" }).click();
      await expect(dock(page).getByText(/^Provisioned isolated worktree/)).toBeVisible();
      // The worktree's path is read from the title of the element around the branch text, as the
      // test needs it to write there itself.
      const worktree = (await dock(page).getByText(/^Its work goes to the branch/).locator("..").getAttribute("title")) ?? "";
      // Only the worktree's copy changes here; the project's own prices.html gets the new price
      // through the merge.
      writeFileSync(join(worktree, "prices.html"), prices.replace("4 $", "5 $"));
      await dock(page).getByRole("button", { name: "Verify and merge" }).click();
      // Verifying and merging gets up to 90 seconds instead of the usual wait.
      await expect(dock(page).getByText(/merged '.*' cleanly/i)).toBeVisible({ timeout: 90_000 });
    },
    "the model on his own computer": async ({ page, say }) => {
      const edit = JSON.stringify({ action: "apply_search_replace", searchBlock: "4 $", replaceBlock: "5 $" });
      // Three replies are used in order: the chat's call of the tool, the bare JSON edit for the
      // coder that the tool sets to work, and the chat's closing words.
      say(replyWith({ tool: "run_vyra_coder_milestone", milestoneTitle: "Raise the price", filePath: "prices.html" }), edit, "It costs 5 now.");
      await send(page, "Let the local coder raise the price to 5 $");
      await waitForReply(page, "It costs 5 now.");
    },
    "a coding program": async ({ page, folder, say }) => {
      await openDockTab(page, "Coding");
      await page.getByRole("button", { name: "Connect a coding program" }).click();
      const dialog = page.getByRole("dialog");
      await dialog.getByRole("button", { name: "Connect" }).click();
      // Address and token are cut out of the command on show, so this must happen before Done
      // closes the dialog. The leading comma skips the whole match.
      const [, address = "", token = ""] = /(http:\S+) --header "Authorization: Bearer (\S+)"/.exec(await dialog.getByRole("code").innerText()) ?? [];
      const program = await CodingProgram.start({ address, token, folder, waitSeconds: 2, turns: [{ replace: [{ file: "prices.html", old: "4 $", new: "5 $" }], report: { title: "It costs 5 $" } }] });
      await dialog.getByRole("button", { name: "Done" }).click();
      say(replyWith({ tool: "direct_zerudoravoz", title: "Raise the price", content: "A cup costs 5 $." }), "Claude Code is at it.");
      await send(page, "Let the coding program raise the price to 5 $.");
      // The report's title in the chat shows that the program's turn is over; crashing it earlier
      // could cut the edit off.
      await expect(messages(page)).toContainText("It costs 5 $");
      await program.crash();
      await openDockTab(page, "App");
    },
  };
  for (const [who, change] of Object.entries(changes)) {
    // The entry's key completes the describe title to a full sentence.
    test(who, async ({ page, studio, model, models }) => {
      // An init script runs before the page's own scripts on every load. It is run inside the
      // browser and can't see the test's variables, so the endpoint is handed over as an argument.
      await page.addInitScript((ollamaEndpoint) => {
        localStorage["daravor_local_host_v1"] ??= JSON.stringify({ ollamaEndpoint });
        // Nobody tests what a coding program delivers.
        localStorage["vyra_bot_settings_v1"] = JSON.stringify({ ...JSON.parse(localStorage["vyra_bot_settings_v1"] ?? "{}") as object, directorQaEnabled: false });
      }, models.addresses.ollama);
      const folder = await openSite(page, studio, { isCommitted: true });
      await showSection(page, "Prices");
      await change({ page, folder, studio, say: (...replies) => replies.forEach((reply) => model.say(reply)) });
      await expectShown(page, "A cup: 5 $");
      model.say(replyWith(takeBack)).say("It costs 4 again.");
      await send(page, "No, take that back");
      await waitForReply(page, "It costs 4 again.");
      await expectShown(page, "A cup: 4 $");
      // The whole file is compared, so a stray change elsewhere in it would show up too.
      expect(readFileSync(join(folder, "prices.html"), "utf8")).toBe(prices);
    });
  }
});

test("what was changed just before the studio died stands in Checkpoints, with what git ignores", async ({ page, studio, model }) => {
  const folder = await openSite(page, studio);
  writeFileSync(join(folder, ".gitignore"), "*.pdf\n");
  // The file is both ignored by git and read-only for its owner, so content and mode each have to
  // be restored.
  writeFileSync(join(folder, "contract.pdf"), "signed", { mode: 0o400 });
  // The sleep keeps the command running after its changes, so the studio dies in the middle of the
  // step.
  model.say(replyWith({ tool: "run_local_script", command: "rm -f *.pdf; sed -i 's/4 /5 /' prices.html; sleep 60" }));
  await send(page, "Run rm -f *.pdf; sed -i 's/4 /5 /' prices.html; sleep 60");
  // The script deletes the PDF before it edits the price, so once "5 $" is on disk both changes
  // have happened.
  await expect.poll(() => readFileSync(join(folder, "prices.html"), "utf8")).toContain("5 $");
  // SIGKILL can't be caught, so the studio gets no chance to save anything on its way out.
  await studio.restart("SIGKILL");
  await page.reload();
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "Checkpoints");
  await dock(page).getByRole("button", { name: /^Run rm/ }).click();
  await expect(dock(page).getByText("A cup: 5 $")).toBeVisible();
  await dock(page).getByRole("button", { name: /^Take back: Run rm/ }).click();
  await expect(dock(page).getByText(/^Took back “Run rm.*”: prices\.html, contract\.pdf\.$/)).toBeVisible();
  expect(readFileSync(join(folder, "prices.html"), "utf8")).toBe(prices);
  // The mask drops the file type bits from the mode: 0o100400 becomes 0o400.
  expect([readFileSync(join(folder, "contract.pdf"), "utf8"), statSync(join(folder, "contract.pdf")).mode & 0o777]).toEqual(["signed", 0o400]);
});

test.describe("without git", () => {
  // No git can be found along this path, which stands in for a computer that has none.
  test.use({ hostVariables: { PATH: "/none" } });

  test("the owner reads once that nothing can be taken back, and where he gets it", async ({ page, studio, model }) => {
    const folder = await openSite(page, studio);
    // The second edit starts from the first one's result, 4 to 5 to 6, so "6 $" on disk proves
    // that both went through without git.
    for (const [old, made] of [["4 $", "5 $"], ["5 $", "6 $"]] as const) {
      model.say(replyWith({ ...dearer, searchBlock: old, replaceBlock: made })).say(`It costs ${made}.`);
      await send(page, `A cup costs ${made}`);
      await waitForReply(page, `It costs ${made}.`);
    }
    expect(readFileSync(join(folder, "prices.html"), "utf8")).toContain("6 $");
    // Two changes were made, yet the notice may appear only once.
    await expect(messages(page).getByText(/can't be taken back\. Git isn't installed on this computer/)).toHaveCount(1);
  });
});
