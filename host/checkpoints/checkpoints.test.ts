import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync, lstatSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, readlinkSync, realpathSync, rmSync, symlinkSync, writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { openDatabase } from "../data/database.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { checkpointFamily } from "./checkpoint-family.ts";
import { putBack } from "./put-back.ts";
import type { TreeChange } from "./tree-changes.ts";

let data: { path: string; database: ReturnType<typeof openDatabase>["database"] };
let project: string;

beforeEach(async () => {
  data = { path: realpathSync(mkdtempSync(join(tmpdir(), "daravor-checkpoints-"))), database: openDatabase(":memory:").database };
  const created = await projectFileFamily(data)().projectsCreate({ name: "tea" });
  project = created.ok ? created.project.path : "";
  // As in a folder that the owner has brought along.
  rmSync(join(project, ".git"), { recursive: true });
  return () => rmSync(data.path, { recursive: true, force: true });
});

const git = (...args: string[]) =>
  execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.test", ...args], { cwd: project, encoding: "utf8" });

function write(name: string, text: string): void {
  mkdirSync(join(project, name, ".."), { recursive: true });
  writeFileSync(join(project, name), text);
}

test("a checkpoint holds the folder as it stands, and the owner's repository stays as it was", async () => {
  const { checkpointCreate, checkpointDiff, checkpointList } = checkpointFamily(data)();
  expect(await checkpointList({ cwd: project })).toMatchObject({ ok: true, checkpoints: [] });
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
  expect(names).toEqual(expect.arrayContaining(["kept.ts", "staged.ts", "src/new.ts"]));
  expect(names.filter((name) => /gone|node_modules|daravor|env/.test(name))).toEqual([]);
  expect(git("show", `${commit}:staged.ts`)).toBe("three");
  expect(await checkpointList({ cwd: project })).toMatchObject({
    ok: true, currentBranch: "main", dirtyTrackedCount: 4, checkpoints: [{ label: "Before the move", commitShort: commit }],
  });
  expect(await checkpointDiff({ cwd: project, tag: "before the move" })).toEqual({ ok: true, files: [] });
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
  // The repository around it ignores this part.
  expect(await checkpointCreate({ cwd: join(project, "drafts") })).toMatchObject({ ok: true });
  expect(await checkpointList({ cwd: join(project, "drafts") })).toMatchObject({ checkpoints: [{}] });
  expect(await checkpointList({ cwd: project })).toMatchObject({ checkpoints: [] });
  expect(await checkpointList({ cwd: data.path })).toMatchObject({ ok: false });
});

/** Each file of the project with its kind, its rights and its bytes. */
function standing(folder = project, prefix = ""): Record<string, string> {
  const files = readdirSync(folder, { withFileTypes: true }).filter(({ name }) => name !== ".git").flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return Object.entries(standing(path, `${prefix}${entry.name}/`));
    const bytes = entry.isSymbolicLink() ? readlinkSync(path) : readFileSync(path, "latin1");
    return [[prefix + entry.name, `${(lstatSync(path).mode & 0o777).toString(8)} ${bytes}`]];
  });
  return Object.fromEntries(files) as Record<string, string>;
}

test("a rewind and its undo put every byte back, and leave secrets, branch and staged work alone", async () => {
  git("init", "-q", "-b", "main");
  // Git itself would turn their line endings.
  git("config", "core.autocrlf", "true");
  write(".gitattributes", "*.txt text eol=crlf\n*.id ident\n*.crypt filter=git-crypt\n");
  write(".gitignore", "local.db\n");
  for (const [name, text] of Object.entries({
    "mixed.txt": "a\r\nb\nc", "unix.txt": "a\nb\n", "x.id": "$Id: own $", "art.png": "\0\u00FF", "same.ts": "one", "gone/deep/old.ts": "old", run: "#!/bin/sh",
    "key.pem": "private", "folder-later": "file", "file-later/inside.ts": "in", "-odd \"näme\"\n[x]*\t.ts": "odd", ".env": "A=1", ".daravor/state.md": "s", "my.crypt": "plain", "local.db": "rows",
    "dist/made.js": "made", out: "no folder", "hidden/a.ts": "known",
  })) write(name, text);
  chmodSync(join(project, "run"), 0o755);
  chmodSync(join(project, "art.png"), 0o640);
  chmodSync(join(project, "key.pem"), 0o600);
  symlinkSync("gone/deep", join(project, "link"));
  git("add", "mixed.txt", "same.ts", "run", "hidden", "-f", ".env");
  git("commit", "-qm", "first");
  const { checkpointCreate, checkpointDiff, checkpointList, checkpointRestoreFile, checkpointRewind } = checkpointFamily(data)();
  const saved = await checkpointCreate({ cwd: project, label: "Good" });
  const tag = saved.ok ? saved.tag : "";
  const before = standing();

  // Of the same length, and within the same second.
  write("same.ts", "two");
  git("add", "same.ts");
  write("same.ts", "six");
  for (const name of ["mixed.txt", "unix.txt", "x.id", "art.png", "key.pem", "out"]) write(name, "changed\n");
  for (const name of ["gone", "hidden", "folder-later", "file-later", "link", "-odd \"näme\"\n[x]*\t.ts"]) rmSync(join(project, name), { recursive: true });
  for (const name of ["folder-later/new.ts", "file-later", "link/new.ts", "later/deep/new.ts"]) write(name, "new");
  // What the checkpoint left out stays, though git sees it now.
  write(".gitignore", "mixed.txt\nhidden\n");
  git("add", "dist", "local.db");
  chmodSync(join(project, "run"), 0o644);
  const keptOut = [".env", ".env.new", ".daravor/state.md", "my.crypt"];
  for (const name of keptOut) write(name, "later");
  const after = standing();
  const repository = () => [git("ls-files", "--stage"), git("branch", "-a"), git("log", "--oneline")];
  const repositoryBefore = repository();

  const diff = await checkpointDiff({ cwd: project, tag });
  const files = diff.ok ? diff.files : [];
  expect(files.find(({ filePath }) => filePath === "same.ts")).toEqual({
    filePath: "same.ts", change: "changed", addedLines: 1, removedLines: 1, patch: expect.stringMatching(/^@@.*\n-one\n.*\n\+six\n/),
  });
  expect(files.filter(({ filePath }) => keptOut.includes(filePath))).toEqual([]);

  const rewound = await checkpointRewind({ cwd: project, targetTag: tag, isUndo: false });
  expect(rewound).toMatchObject({ ok: true, restoredFrom: tag, currentBranch: "main" });
  expect(standing()).toEqual({ ...before, ...Object.fromEntries(keptOut.map((name) => [name, "644 later"])) });
  expect(await checkpointDiff({ cwd: project, tag })).toEqual({ ok: true, files: [] });

  const { lastUndo, checkpoints } = await checkpointList({ cwd: project }).then((list) => (list.ok ? list : { lastUndo: null, checkpoints: [] }));
  expect([lastUndo?.restoredFrom, checkpoints.length]).toEqual([tag, 1]);
  write("same.ts", "work after the rewind");
  const undone = await checkpointRewind({ cwd: project, targetTag: lastUndo?.undoRef ?? "", isUndo: true });
  expect(undone).toMatchObject({ ok: true, restoredFrom: tag });
  expect(standing()).toEqual(after);
  expect(repository()).toEqual(repositoryBefore);
  expect(await checkpointList({ cwd: project })).toMatchObject({ lastUndo: null, undos: [{ isOfUndo: true, restoredFrom: tag }] });

  // One file alone, and back; what has changed elsewhere in between stays.
  const one = await checkpointRestoreFile({ cwd: project, targetTag: tag, filePath: "same.ts" });
  expect(standing()).toEqual({ ...after, "same.ts": before["same.ts"] });
  write("unix.txt", "since then");
  await checkpointRewind({ cwd: project, targetTag: one.ok ? one.undoRef : "", isUndo: true });
  expect(standing()).toEqual({ ...after, "unix.txt": "644 since then" });
});

test("a checkpoint is made while a program writes to the files", async () => {
  git("init", "-q");
  for (let file = 0; file < 20; file += 1) write(`${file}.ts`, "one");
  const program = spawn(process.execPath, ["-e", `
    const { writeFileSync } = require("node:fs");
    const write = (file) => (writeFileSync(file % 20 + ".ts", "x".repeat(file * 7919 % 9000)), setTimeout(write, 10, file + 1));
    write(0);
    console.log("at work");
  `], { cwd: project, stdio: ["ignore", "pipe", "inherit"] });
  await once(program.stdout, "data");
  const { checkpointCreate } = checkpointFamily(data)();
  const saved = [await checkpointCreate({ cwd: project }), await checkpointCreate({ cwd: project }), await checkpointCreate({ cwd: project })];
  program.kill("SIGKILL");
  await once(program, "exit");
  expect(saved).toMatchObject(saved.map(() => ({ ok: true })));
});

test("a rewind overwrites nothing that it could not save, and says so", async () => {
  git("init", "-q");
  write("settings", "a file");
  write("kept.ts", "one");
  const { checkpointCreate, checkpointList, checkpointRewind } = checkpointFamily(data)();
  const saved = await checkpointCreate({ cwd: project });
  rmSync(join(project, "settings"));
  write("settings/.env", "KEY=secret");
  write("kept.ts", "two");
  const targetTag = saved.ok ? saved.tag : "";
  expect(await checkpointRewind({ cwd: project, targetTag, isUndo: false })).toEqual({ ok: false, error: expect.stringMatching(/but these.*: settings$/) });
  expect(standing()).toMatchObject({ "settings/.env": "644 KEY=secret", "kept.ts": "644 one" });
  expect(await checkpointList({ cwd: project })).toMatchObject({ lastUndo: { restoredFrom: targetTag } });
  expect(await checkpointRewind({ cwd: project, targetTag: "../../heads/main", isUndo: false })).toMatchObject({ ok: false, error: expect.stringContaining("no checkpoint") });
});

test("what an editor saves while the files are put back stays", async () => {
  for (const name of ["ready/changed.ts", "ready/added.ts", "ready/as-saved.ts"]) write(name, "put back");
  const saved = new Map(["removed.ts", "changed.ts", "as-saved.ts"].map((name) => {
    write(name, "saved");
    return [name, lstatSync(join(project, name))];
  }));
  for (const name of ["removed.ts", "changed.ts", "added.ts"]) write(name, "typed since");
  const change = (path: string, kind: TreeChange["change"]): TreeChange => ({ path, change: kind, before: "", entry: "", isOtherKind: false });
  const changes = [change("changed.ts", "changed"), change("added.ts", "added"), change("as-saved.ts", "changed"), change("removed.ts", "removed")];
  expect(await putBack(project, join(project, "ready"), changes, saved)).toEqual(["removed.ts", "changed.ts", "added.ts"]);
  expect(standing()).toMatchObject({ "removed.ts": "644 typed since", "changed.ts": "644 typed since", "added.ts": "644 typed since", "as-saved.ts": "644 put back" });
});
