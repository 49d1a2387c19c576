import { execFileSync } from "node:child_process";
import { readFileSync, rmSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { checkpoint, data, git, project, prepareEmptyProject, write } from "../../tests/world/projects/empty-project.ts";
import { checkpointFamily } from "../checkpoints/checkpoint-family.ts";
import { auditGitChanges } from "../coder/git-changes.ts";
import { gitFamily } from "./git-family.ts";

prepareEmptyProject();

const sync = (sinceTag: string | undefined, tagGreenCheckpoint = false) =>
  gitFamily(data)().coderSmartGitSync({ cwd: project, message: "Work of a program", sinceTag, tagGreenCheckpoint });

const namesInLastCommit = () => git("show", "--name-only", "--no-renames", "--format=", "-z", "HEAD").split("\0").filter(Boolean).toSorted();

describe("work of a coding program", () => {
  it("is committed without what the owner has begun, staged or kept out", async () => {
    git("init", "-q", "-b", "main");
    write({ "prices.ts": "1\n", "half.ts": "1\n", "staged.ts": "1\n", "gone.ts": "1\n", "begun.ts": "1\n", ".gitignore": "local.db\n" });
    git("add", ".");
    git("commit", "-qm", "first");
    write({ "half.ts": "1\n2\n", "staged.ts": "2\n" });
    git("add", ".");
    write({ "half.ts": "1\n2\n3\n", "begun.ts": "owner\n", "untracked.ts": "owner\n", "local.db": "rows", ".env": "KEY=1" });
    const staged = git("diff", "--cached");
    const tag = await checkpoint();

    write({ "prices.ts": "20 %\n", "half.ts": "1\n2\n3\n4\n", "new/-odd *.ts": "new\n", "local.db": "more rows", ".env": "KEY=2" });
    rmSync(join(project, "gone.ts"));
    const done = await sync(tag, true);
    expect(done).toEqual({
      ok: true, headHash: git("rev-parse", "HEAD").trim(), leftFiles: ["half.ts"], greenTag: expect.stringMatching(/^green-/),
      committedFiles: expect.arrayContaining(["prices.ts", "gone.ts", "new/-odd *.ts"]),
    });
    expect(namesInLastCommit()).toEqual(["gone.ts", "new/-odd *.ts", "prices.ts"]);
    expect(git("diff", "--cached")).toBe(staged);
    expect(git("status", "--porcelain").split("\n").filter(Boolean).toSorted())
      .toEqual([" M begun.ts", "?? .env", "?? untracked.ts", "M  staged.ts", "MM half.ts"].toSorted());
    expect(readFileSync(join(project, "half.ts"), "utf8")).toBe("1\n2\n3\n4\n");

    // The program has committed by itself, or nobody knows since when it has worked.
    expect(await sync(tag)).toMatchObject({ ok: true, committedFiles: [] });
    expect(await sync(undefined)).toMatchObject({ ok: true, committedFiles: [] });
    expect(git("log", "--format=%an %s").trim().split("\n")).toEqual(["Studio Work of a program", "Owner first"]);
  });

  it.each<[string, () => void, string?]>([
    ["before the first commit", () => void [rmSync(join(project, ".git/refs/heads/main")), rmSync(join(project, ".git/index"))]],
    ["on no branch", () => git("switch", "-q", "--detach")],
    ["with hooks that fail", () => {
      for (const name of ["pre-commit", "commit-msg", "post-commit"]) {
        writeFileSync(join(project, ".git/hooks", name), "#!/bin/sh\nexit 1\n", { mode: 0o755 });
      }
    }],
    ["where commits are signed", () => void [git("config", "commit.gpgSign", "true"), git("config", "gpg.program", "false")]],
    ["where line endings turn", () => git("config", "core.autocrlf", "true")],
    ["in a shallow repository", () => writeFileSync(join(project, ".git/shallow"), git("rev-parse", "HEAD"))],
    ["during a merge", () => {
      git("switch", "-qc", "other");
      write({ "one.ts": "other\n" });
      git("commit", "-qam", "other");
      git("switch", "-q", "main");
      git("merge", "-q", "--no-ff", "--no-commit", "other");
    }, "merge"],
    ["during a rebase", () => mkdirSync(join(project, ".git/rebase-merge")), "rebase"],
    ["while git is at work", () => writeFileSync(join(project, ".git/index.lock"), ""), "index.lock"],
  ])("is committed, or left as it is: %s", async (_state, prepare, problem) => {
    git("init", "-q", "-b", "main");
    write({ "one.ts": "one\n", "two.ts": "two\n" });
    git("add", ".");
    git("commit", "-qm", "first");
    prepare();
    const tag = await checkpoint();
    write({ "two.ts": "program\n", "three.ts": "program\n" });
    const stateOfOwner = () => [git("branch", "--show-current"), git("diff", "--cached", "--", "one.ts")];
    const before = stateOfOwner();
    const done = await sync(tag);
    expect(stateOfOwner()).toEqual(before);
    if (problem) {
      expect(done).toEqual({ ok: false, error: expect.stringContaining(problem) });
      expect(git("status", "--porcelain", "two.ts", "three.ts")).toBe(" M two.ts\n?? three.ts\n");
      return;
    }
    expect(done).toMatchObject({ ok: true, leftFiles: [] });
    expect(namesInLastCommit()).toEqual(["three.ts", "two.ts"]);
  });

  it("is committed in a part of a repository, and in a working tree of its own", async () => {
    git("init", "-q", "-b", "main");
    write({ "shop/prices.ts": "1\n", "other/prices.ts": "1\n" });
    git("add", ".");
    git("commit", "-qm", "first");
    git("worktree", "add", "-q", "--detach", "tree");
    for (const cwd of [join(project, "shop"), join(project, "tree/shop")]) {
      const saved = await checkpointFamily(data)().checkpointCreate({ cwd });
      write({ "other/prices.ts": "owner\n", "tree/other/prices.ts": "owner\n" });
      writeFileSync(join(cwd, "prices.ts"), "program\n");
      writeFileSync(join(cwd, "new.ts"), "program\n");
      const done = await gitFamily(data)().coderSmartGitSync({ cwd, message: "", sinceTag: saved.ok ? saved.tag : "", tagGreenCheckpoint: false });
      expect(done).toMatchObject({ ok: true, leftFiles: [], committedFiles: expect.toSatisfy((files: string[]) => files.toSorted().join() === "new.ts,prices.ts") });
      expect(execFileSync("git", ["show", "--name-only", "--format=%s"], { cwd, encoding: "utf8" })).toBe("Work of a coding program\n\nshop/new.ts\nshop/prices.ts\n");
    }
  });

  it("is looked through since it began, commits included", async () => {
    git("init", "-q", "-b", "main");
    write({ "app.ts": "// TODO: the owner's own\n" });
    const tag = await checkpoint();
    write({ "todo-list.ts": 'const todos = ["Buy tea"];\nconst field = <input placeholder="New todo" />;\n', "NOTES.md": "TODO: sell more\n" });
    expect(await auditGitChanges(project, tag)).toMatchObject({ passed: true, violationCount: 0, filesTouched: ["NOTES.md", "todo-list.ts"] });
    write({ "pay.ts": 'export function pay() {\n  throw new Error("Not implemented");\n}\n// A stub for now\n' });
    git("add", ".");
    git("commit", "-qm", "program");
    expect(await auditGitChanges(project, tag)).toMatchObject({ passed: false, violationCount: 2 });
    expect(await auditGitChanges(project)).toMatchObject({ passed: true, filesTouched: [] });
  });
});
