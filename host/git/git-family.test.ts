import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { checkpointFamily } from "../checkpoints/checkpoint-family.ts";
import { auditGitChanges } from "../coder/git-changes.ts";
import { openDatabase } from "../data/database.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { gitFamily } from "./git-family.ts";

let data: { path: string; database: ReturnType<typeof openDatabase>["database"] };
let project: string;

beforeEach(async () => {
  data = { path: realpathSync(mkdtempSync(join(tmpdir(), "daravor-git-"))), database: openDatabase(":memory:").database };
  // Nobody has told git his name.
  vi.stubEnv("HOME", data.path);
  vi.stubEnv("GIT_CONFIG_NOSYSTEM", "1");
  writeFileSync(join(data.path, ".gitconfig"), "[user]\n\tuseConfigOnly = true\n");
  const created = await projectFileFamily(data)().projectsCreate({ name: "tea" });
  project = created.ok ? created.project.path : "";
  for (const name of readdirSync(project)) rmSync(join(project, name), { recursive: true });
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(data.path, { recursive: true, force: true });
});

const git = (...args: string[]) =>
  execFileSync("git", ["-c", "user.name=Owner", "-c", "user.email=owner@shop.test", ...args], { cwd: project, encoding: "utf8", stdio: "pipe" });

function write(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(join(project, name, ".."), { recursive: true });
    writeFileSync(join(project, name), text);
  }
}

async function checkpoint(): Promise<string> {
  const saved = await checkpointFamily(data)().checkpointCreate({ cwd: project, label: "Before" });
  return saved.ok ? saved.tag : saved.error;
}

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

  it("is taken back only in a folder at rest, and can be had again", async () => {
    git("init", "-q", "-b", "main");
    write({ "one.ts": "one\n", "half.ts": "1\n", ".gitignore": "local.db\n" });
    git("add", ".");
    git("commit", "-qm", "first");
    write({ "half.ts": "2\n" });
    git("add", ".");
    write({ "half.ts": "3\n", "local.db": "rows", ".env": "KEY=1" });
    const { coderCheckRepoQuiescence, coderGitRollback } = gitFamily(data)();
    const targetTag = await checkpoint();
    write({ "one.ts": "program\n", "half.ts": "program\n", "new.ts": "program\n", "local.db": "more rows", ".env": "KEY=2" });
    git("commit", "-qm", "program", "--", "one.ts");
    const repository = () => [git("log", "--oneline"), git("diff", "--cached")];
    const before = repository();

    const writing = setInterval(() => write({ "new.ts": `program ${Math.random()}\n` }), 200);
    const refused = await coderGitRollback({ cwd: project, targetTag });
    clearInterval(writing);
    expect(refused).toEqual({ ok: false, error: "A program is still writing to the folder." });
    writeFileSync(join(project, ".git/index.lock"), "");
    expect(await coderCheckRepoQuiescence({ cwd: project, waitIfBusy: false })).toMatchObject({ quiescent: false, gitLockPresent: true });
    rmSync(join(project, ".git/index.lock"));

    write({ "new.ts": "program\n" });
    const done = await coderGitRollback({ cwd: project, targetTag });
    const texts = () => ["one.ts", "half.ts", "new.ts", "local.db", ".env"].map((name) => existsSync(join(project, name)) && readFileSync(join(project, name), "utf8"));
    expect(texts()).toEqual(["one\n", "3\n", false, "more rows", "KEY=2"]);
    expect(repository()).toEqual(before);
    expect(done).toMatchObject({ ok: true, targetRef: targetTag, headHash: git("rev-parse", "HEAD").trim() });
    await checkpointFamily(data)().checkpointRewind({ cwd: project, targetTag: done.ok ? done.undoRef : "", isUndo: true });
    expect(texts()).toEqual(["program\n", "program\n", "program\n", "more rows", "KEY=2"]);
  });
});

describe("a server", () => {
  /** Stands in for the one that reaches another computer: it runs git's command on this one. */
  const ssh = () => join(data.path, "ssh");
  const address = () => `ssh://git@shop.test${data.path}/tea.git`;

  beforeEach(() => {
    writeFileSync(ssh(), '#!/bin/sh\nfor last; do :; done\nexec sh -c "$last"\n', { mode: 0o755 });
    vi.stubEnv("GIT_SSH_COMMAND", ssh());
    git("init", "-q", "-b", "main");
    write({ "one.ts": "one\n" });
    git("add", ".");
    git("commit", "-qm", "first");
    git("clone", "-q", "--bare", ".", join(data.path, "tea.git"));
  });

  it("gives a repository, and takes a branch of it", async () => {
    const { gitCloneRepo, gitCreateBranch, gitFindPushTarget, gitOpenPullRequest } = gitFamily(data)();
    const cloned = await gitCloneRepo({ url: address() });
    expect(cloned).toEqual({ ok: true, name: "tea", path: join(data.path, "projects/tea-2") });
    const cwd = cloned.ok ? cloned.path : "";
    data.database.run("INSERT INTO projects (id, path, record, is_active) VALUES ('clone', ?, '{}', 0)", [cwd]);
    expect(await gitFindPushTarget({ cwd })).toEqual({ ok: false, error: expect.stringContaining('"main" is the main branch') });

    expect(await gitCreateBranch({ cwd, name: "discount" })).toEqual({ ok: true, branch: "discount" });
    const page = "https://shop.test/tea/pull/new/discount";
    const hook = `#!/bin/sh\necho "See https://shop.test/status"\necho "Create a pull request by visiting:"\necho "   ${page}"\n`;
    writeFileSync(join(data.path, "tea.git/hooks/post-receive"), hook, { mode: 0o755 });
    const target = await gitFindPushTarget({ cwd });
    expect(target).toEqual({ ok: true, branch: "discount", remoteUrl: address().replace("git@", "") });
    const { branch, remoteUrl } = target.ok ? target : { branch: "", remoteUrl: "" };
    expect(await gitOpenPullRequest({ cwd, branch: "other", remoteUrl })).toMatchObject({ ok: false });
    expect(await gitOpenPullRequest({ cwd, branch, remoteUrl })).toEqual({ ok: true, branch, url: page });
    expect(execFileSync("git", ["branch", "--list", "discount"], { cwd: join(data.path, "tea.git"), encoding: "utf8" })).toContain("discount");
  });

  it.each([
    "--upload-pack=touch ran", "-oProxyCommand=touch ran", "ext::sh -c touch% ran", "file:///etc", "/etc", "../tea.git", "http://shop.test/tea.git",
    "ssh://-oProxyCommand=x/tea", "git@-oProxyCommand=x:tea", "https://ann:secret@shop.test/tea.git", "",
  ])("is none: %j", async (url) => {
    const folders = readdirSync(join(data.path, "projects"));
    expect(await gitFamily(data)().gitCloneRepo({ url })).toMatchObject({ ok: false });
    expect(readdirSync(join(data.path, "projects"))).toEqual(folders);
  });

  it("is reached by the owner's programs alone, and not by those that the project names", async () => {
    vi.stubEnv("GIT_SSH_COMMAND", undefined);
    vi.stubEnv("GIT_CONFIG_GLOBAL", join(data.path, "owners-config"));
    writeFileSync(join(data.path, "owners-config"), `[core]\n\tsshCommand = ${ssh()}\n`);
    const ran = join(data.path, "ran");
    git("switch", "-qc", "discount");
    git("remote", "add", "origin", address());
    git("config", "core.sshCommand", `touch ${ran}; false`);
    git("config", "remote.origin.receivepack", `touch ${ran}; git-receive-pack`);
    const { gitOpenPullRequest } = gitFamily(data)();
    expect(await gitOpenPullRequest({ cwd: project, branch: "discount", remoteUrl: address().replace("git@", "") })).toMatchObject({ ok: true });
    expect(existsSync(ran)).toBe(false);
  });

  it("that has no such repository leaves no folder behind", async () => {
    expect(await gitFamily(data)().gitCloneRepo({ url: address().replace("tea", "coffee") })).toMatchObject({ ok: false });
    expect(readdirSync(join(data.path, "projects"))).toEqual(["tea"]);
  });

  it.each(["--orphan", "-f", "a b", "a..b", "", "@{-1}", "main"])("gets no branch %j", async (name) => {
    expect(await gitFamily(data)().gitCreateBranch({ cwd: project, name })).toMatchObject({ ok: false });
    expect(git("branch", "--show-current")).toBe("main\n");
  });
});
