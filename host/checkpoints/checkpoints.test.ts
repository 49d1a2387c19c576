import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { openDatabase } from "../data/database.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { checkpointFamily } from "./checkpoint-family.ts";

let data: { path: string; database: ReturnType<typeof openDatabase>["database"] };
let project: string;

beforeEach(async () => {
  data = { path: realpathSync(mkdtempSync(join(tmpdir(), "daravor-checkpoints-"))), database: openDatabase(":memory:").database };
  const created = await projectFileFamily(data)().projectsCreate({ name: "tea" });
  project = created.ok ? created.project.path : "";
  return () => rmSync(data.path, { recursive: true, force: true });
});

const git = (...args: string[]) =>
  execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.test", ...args], { cwd: project, encoding: "utf8" });

function write(name: string, text: string): void {
  mkdirSync(join(project, name, ".."), { recursive: true });
  writeFileSync(join(project, name), text);
}

test("a checkpoint holds the folder as it stands, and the owner's repository stays as it was", async () => {
  const { checkpointCreate, checkpointList } = checkpointFamily(data)();
  expect(await checkpointCreate({})).toEqual({ ok: false, error: expect.stringContaining('Run "git init"') });

  git("init", "-q", "-b", "main");
  for (const name of ["kept.ts", "staged.ts", "gone.ts", ".env"]) write(name, "one");
  git("add", ".");
  git("commit", "-qm", "first");
  write("staged.ts", "two");
  git("add", "staged.ts");
  write("staged.ts", "three");
  write("kept.ts", "four");
  write("src/new.ts", "five");
  write(".env", "KEY=changed");
  write(".env.local", "KEY=new");
  write("node_modules/x/index.js", "x");
  write(".daravor/plan.md", "x");
  rmSync(join(project, "gone.ts"));
  const state = () => [git("status", "--porcelain"), git("branch", "-a"), git("tag"), git("log", "--oneline"), readFileSync(join(project, ".git/index"), "hex")];
  const before = state();
  writeFileSync(join(project, ".git/hooks/post-index-change"), "#!/bin/sh\ntouch ran\n", { mode: 0o755 });

  const saved = await checkpointCreate({ cwd: project, label: "Before the move" });
  expect(saved).toMatchObject({ ok: true, currentBranch: "main", tag: expect.stringMatching(/^before-the-move-\d{8}-\d{6}$/) });
  rmSync(join(project, ".git/hooks/post-index-change"));
  expect(state()).toEqual(before);

  const commit = saved.ok ? saved.commitShort : "";
  const names = git("ls-tree", "-r", "--name-only", commit).trim().split("\n");
  expect(names).toEqual(expect.arrayContaining(["kept.ts", "staged.ts", "src/new.ts", ".env"]));
  expect(names.filter((name) => /gone|node_modules|daravor|local/.test(name))).toEqual([]);
  expect([git("show", `${commit}:staged.ts`), git("show", `${commit}:.env`)]).toEqual(["three", "one"]);
  expect(await checkpointList({ cwd: project })).toMatchObject({
    ok: true, currentBranch: "main", dirtyTrackedCount: 4, checkpoints: [{ label: "Before the move", commitShort: commit }],
  });
});

test("a project in a part of a repository has checkpoints of its own part", async () => {
  git("init", "-q");
  write("shop/a.ts", "one");
  write("drafts/b.ts", "one");
  write(".gitignore", "drafts");
  // As a merge leaves a file that has changed on both sides.
  const blob = git("hash-object", "-w", "shop/a.ts").trim();
  execFileSync("git", ["update-index", "--index-info"], { cwd: project, input: `100644 ${blob} 2\tmain.ts\n` });
  const { checkpointCreate, checkpointList } = checkpointFamily(data)();
  const saved = await checkpointCreate({ cwd: join(project, "shop") });
  expect(saved.ok && git("ls-tree", "-r", "--name-only", saved.commitShort)).toBe("a.ts\n");
  expect(await checkpointList({ cwd: project })).toMatchObject({ checkpoints: [] });
  expect(await checkpointCreate({ cwd: join(project, "drafts") })).toEqual({ ok: false, error: expect.stringContaining("sees no files") });
  expect(await checkpointList({ cwd: data.path })).toMatchObject({ ok: false });
});
