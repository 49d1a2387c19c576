/*
 * Walks readWorkspaceFacts through the life of one real folder: without git, with an empty
 * repository, then with a commit and changes after it. Secrets, odd file names, ignored files and
 * a subfolder are each tried along the way.
 */
import { execFileSync } from "node:child_process";
import { appendFileSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { readWorkspaceFacts } from "./workspace-facts.ts";

it("tells branch, commits and changes of a folder, also of one that git doesn't know", async () => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-facts-"));
  const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=Ana", "-c", "user.email=ana@tea.test", ...args], { cwd: folder });
  // Sets the file's time by hand, because the diffs are sorted by it and writes in quick
  // succession would leave their order to chance.
  const write = (name: string, text: string, minute: number) => {
    writeFileSync(join(folder, name), text);
    utimesSync(join(folder, name), minute * 60, minute * 60);
  };
  expect(await readWorkspaceFacts(folder, 1)).toMatchObject({ branchName: null, recentDiffs: [], commitsSince: [] });

  git("init", "--quiet", "--initial-branch=tea");
  write("menu.txt", "green\n-- black\n", 1);
  // Nine rows part the heading from the last one, more than the three lines of context git shows
  // by default, so the patch alone doesn't hold the word "password".
  const logins = (mail: string) => `site,password\n${"tea,\n".repeat(9)}mail,${mail}\n`;
  write("logins.csv", logins("mossy"), 1);
  // The branch has a name before its first commit, but there is no head to compare with, so the
  // files don't count as changes yet.
  expect(await readWorkspaceFacts(folder, 1)).toMatchObject({ branchName: "tea", recentDiffs: [], commitsSince: [] });

  git("add", ".");
  git("commit", "--quiet", "-m", "Begin\tthe menu");
  // In a diff the removed "-- black" reads "--- black" and the added "++ white" reads "+++ white",
  // just like the file names above a patch. Both must still be counted.
  write("menu.txt", "green\n++ white\n", 2);
  // What tells that it is a password stands far above.
  write("logins.csv", logins("stony"), 1.5);
  write("näw page.txt", "one\ntwo\n", 3);
  appendFileSync(join(folder, ".git/info/exclude"), "kept.txt\n");
  write("kept.txt", "secret", 4);
  write(".env", "KEY=hunter2\n", 5);
  expect(await readWorkspaceFacts(folder, 1)).toMatchObject({
    recentDiffs: [
      { filePath: ".env", patch: "" },
      { filePath: "näw page.txt", additions: 2, deletions: 0, patch: expect.stringContaining("+two") },
      { filePath: "menu.txt", additions: 1, deletions: 1, patch: expect.stringContaining("+++ white") },
      { filePath: "logins.csv", additions: 1, deletions: 1, patch: expect.stringMatching(/-mail,•••\n\+mail,•••\n$/) },
    ],
    commitsSince: [{ subject: "Begin\tthe menu", at: expect.any(Number) }],
  });
  // With a start that lies in the future, no commit is recent enough.
  expect((await readWorkspaceFacts(folder, Date.now() + 60_000)).commitsSince).toEqual([]);
  // The repository has a commit, but none that touches this subfolder.
  mkdirSync(join(folder, "oak"));
  expect((await readWorkspaceFacts(join(folder, "oak"), 1)).commitsSince).toEqual([]);
  rmSync(folder, { recursive: true });
});
