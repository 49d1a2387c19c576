/*
 * Runs the git operations against a real repository in the test project. The first test follows
 * one rollback from refusal through success to its undoing, so its steps build on each other; the
 * second compares the list of versions before and after the first commit.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { checkpoint, data, git, project, prepareEmptyProject, write } from "../../tests/world/projects/empty-project.ts";
import { checkpointFamily } from "../checkpoints/checkpoint-family.ts";
import { gitFamily } from "./git-family.ts";

prepareEmptyProject();

it("work of a program is taken back only in a folder at rest, and can be had again", async () => {
  git("init", "-q", "-b", "main");
  write({ "one.ts": "one\n", "half.ts": "1\n", ".gitignore": "local.db\n" });
  git("add", ".");
  git("commit", "-qm", "first");
  write({ "half.ts": "2\n" });
  git("add", ".");
  // Now "half.ts" is "1" in the commit, "2" in the index and "3" on disk, which shows from where a
  // rollback takes its text.
  write({ "half.ts": "3\n", "local.db": "rows", ".env": "KEY=1" });
  const { coderCheckRepoQuiescence, coderGitRollback } = gitFamily(data)();
  const targetTag = await checkpoint();
  write({ "one.ts": "program\n", "half.ts": "program\n", "new.ts": "program\n", "local.db": "more rows", ".env": "KEY=2" });
  // Naming the path commits "one.ts" alone and leaves the staged "2" of "half.ts" in the index.
  git("commit", "-qm", "program", "--", "one.ts");
  const repository = () => [git("log", "--oneline"), git("diff", "--cached")];
  const before = repository();

  // It writes more often than once a second, the time between two looks, so the folder's state
  // differs at each look.
  const writing = setInterval(() => write({ "new.ts": `program ${Math.random()}\n` }), 200);
  const refused = await coderGitRollback({ cwd: project, targetTag });
  clearInterval(writing);
  expect(refused).toEqual({ ok: false, error: "A program is still writing to the folder." });
  writeFileSync(join(project, ".git/index.lock"), "");
  expect(await coderCheckRepoQuiescence({ cwd: project, waitIfBusy: false })).toMatchObject({ quiescent: false, gitLockPresent: true });
  rmSync(join(project, ".git/index.lock"));

  // The interval left a random number in the file; the last check needs a known text.
  write({ "new.ts": "program\n" });
  const done = await coderGitRollback({ cwd: project, targetTag });
  const texts = () => ["one.ts", "half.ts", "new.ts", "local.db", ".env"].map((name) => existsSync(join(project, name)) && readFileSync(join(project, name), "utf8"));
  // "new.ts" goes because the checkpoint didn't have it, while "local.db" and ".env" keep what the
  // program wrote.
  expect(texts()).toEqual(["one\n", "3\n", false, "more rows", "KEY=2"]);
  // Only files are taken back: the program's commit and the staged change are still there.
  expect(repository()).toEqual(before);
  expect(done).toMatchObject({ ok: true, targetRef: targetTag, headHash: git("rev-parse", "HEAD").trim() });
  await checkpointFamily(data)().checkpointRewind({ cwd: project, targetTag: done.ok ? done.undoRef : "", isUndo: true });
  expect(texts()).toEqual(["program\n", "program\n", "program\n", "more rows", "KEY=2"]);
});

it("lists the checkpoints that hold a file beside its commits, also for who never commits", async () => {
  git("init", "-q", "-b", "main");
  const cwd = join(project, "shop");
  const { gitListVersions } = gitFamily(data)();
  write({ "shop/cart.html": "one" });
  await checkpointFamily(data)().checkpointCreate({ cwd, label: "Works fine" });
  // There is no commit yet, so the only version comes from the checkpoint.
  expect(await gitListVersions({ cwd, files: ["cart.html"] })).toMatchObject({ versions: [{ subject: "Works fine", checkpoint: expect.stringMatching(/^works-fine-/) }], newestOther: null });
  expect(await gitListVersions({ cwd, files: ["pay.html"] })).toMatchObject({ versions: [] });
  write({ "shop/cart.html": "two" });
  git("add", ".");
  git("commit", "-qm", "first");
  const listed = await gitListVersions({ cwd, files: ["cart.html"] });
  // Sorted, so that the test doesn't depend on which of the two comes first.
  expect(listed.ok && listed.versions.map(({ subject }) => subject).toSorted()).toEqual(["Works fine", "first"]);
});
