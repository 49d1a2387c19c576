/*
 * Saves a checkpoint of a real project folder, changes the files on disk, and moves back and forth
 * through the dock. After each move the whole folder is read and compared with a copy taken
 * earlier, so a file that is wrongly touched shows as well as one that is missed. The steps build
 * on each other: each starts from the files that the one before has left. The last round kills the
 * host in the middle of a rewind.
 */
import type { Page } from "@playwright/test";
import { execFileSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { send, waitForReply } from "./chat-screen.ts";
import { expect, replyWith, test } from "./studio-with-model.ts";

const dock = (page: Page) => page.getByRole("complementary", { name: "Dock" });
const button = (page: Page, name: string | RegExp) => dock(page).getByRole("button", { name });

/** Each file of the project with its text. */
function standing(folder: string): Record<string, string> {
  // Leaves out what git keeps for itself, which changes with a checkpoint though the owner's files
  // stay the same.
  const names = readdirSync(folder, { recursive: true, encoding: "utf8", withFileTypes: true }).filter((entry) => entry.isFile() && !entry.parentPath.includes(".git"));
  return Object.fromEntries(names.map(({ parentPath, name }) => [join(parentPath, name), readFileSync(join(parentPath, name), "utf8")]));
}

test("the owner goes back to a checkpoint and forth again, also when the studio dies on the way", async ({ page, studio, model }) => {
  const project = join(studio.projectsFolder, "tea-shop");
  const write = (name: string, text: string) => writeFileSync(join(project, name), text);
  const git = (...args: string[]) => execFileSync("git", args, { cwd: project, encoding: "utf8" });
  model.say(replyWith({ tool: "create_coding_project", name: "Tea Shop" })).say("It is there.");
  await studio.open(page);
  await send(page, "Make a project called Tea Shop");
  await waitForReply(page, "It is there.");

  // As in a folder that he has brought along: the first checkpoint begins its repository.
  rmSync(join(project, ".git"), { recursive: true });
  await send(page, "/checkpoint");
  await expect(dock(page).getByText("Saved from the chat")).toBeVisible();
  // Names the branch here, because git's default name depends on the machine and the message below
  // ends in "on main".
  git("symbolic-ref", "HEAD", "refs/heads/main");
  mkdirSync(join(project, "src"));
  for (const name of ["src/prices.ts", "src/cart.ts", ".env"]) write(name, "first\n");
  // One file is staged and the others aren't. After the rewind and its undo, the staging area must
  // hold this same file.
  git("add", "src/cart.ts");
  await dock(page).getByRole("textbox", { name: "Name of the checkpoint" }).fill("Prices are right");
  await page.keyboard.press("Enter");
  await expect(dock(page).getByText(/^Saved prices-are-right-\d+-\d+ \(\w+\) on main$/)).toBeVisible();
  const before = standing(project);

  // One file of each kind: changed, deleted and new. These are the three that the dock counts; the
  // change to .env isn't among them.
  write("src/prices.ts", "second\n");
  rmSync(join(project, "src/cart.ts"));
  write("src/new.ts", "new\n");
  write(".env", "KEY=later\n");
  const after = standing(project);
  // What a rewind should leave: the files as they were at the checkpoint, but .env with its later
  // text, since it is neither saved nor put back.
  const beforeWithSecrets = { ...before, [join(project, ".env")]: "KEY=later\n" };
  await button(page, /^Prices are right/).click();
  await expect(dock(page).getByText("3 files have changed since.")).toBeVisible();
  await expect(dock(page).getByRole("deletion").filter({ hasText: "first" }).first()).toBeVisible();

  await button(page, "Rewind to Prices are right").click();
  await expect(dock(page).getByText(/^Rewound tracked files to prices-are-right/)).toBeVisible();
  expect(standing(project)).toEqual(beforeWithSecrets);
  await expect(dock(page).getByText("Nothing has changed since.")).toBeVisible();
  await button(page, "Undo").click();
  await expect(dock(page).getByText(/^Undid rewind to prices-are-right/)).toBeVisible();
  expect(standing(project)).toEqual(after);
  expect(git("diff", "--cached", "--name-only")).toBe("src/cart.ts\n");

  await button(page, "Bring back src/cart.ts").click();
  await expect(dock(page).getByText(/^Restored src\/cart.ts/)).toBeVisible();
  // Bringing back one file must leave the other changes alone: prices.ts keeps its second text and
  // new.ts stays.
  expect(standing(project)).toEqual({ ...after, [join(project, "src/cart.ts")]: "first\n" });

  // So many files make the rewind last long enough to be interrupted.
  for (let index = 0; index < 4000; index++) write(`src/page-${index}.ts`, `page ${index}\n`);
  const withPages = standing(project);
  const count = () => readdirSync(join(project, "src")).length;
  await button(page, "Rewind to Prices are right").click();
  // The folder src holds 4003 files now: the pages, prices.ts, cart.ts and new.ts. At 4000 at
  // least three are gone, so the rewind has begun, while thousands are still to be removed.
  while (count() > 4000) await new Promise((resolve) => setTimeout(resolve, 1));
  await studio.restart("SIGKILL");
  // Makes sure that the kill really fell after the first removals. Otherwise the rest would pass
  // without testing anything.
  expect(standing(project)).not.toEqual(withPages);
  await page.reload();
  await page.getByRole("button", { name: "Open the dock" }).click();
  await dock(page).getByRole("button", { name: "More tabs" }).click();
  await page.getByRole("menuitem", { name: "Checkpoints" }).click();
  // The interrupted rewind is reported after the restart, and it can be undone like one that ran
  // through: all 4000 pages have to come back.
  await expect(dock(page).getByText(/^The folder was put back to prices-are-right/)).toBeVisible();
  await button(page, "Undo").click();
  await expect(dock(page).getByText(/^Undid rewind to prices-are-right/)).toBeVisible();
  expect(standing(project)).toEqual(withPages);
});
