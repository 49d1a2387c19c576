import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { data, git, project, prepareEmptyProject, write } from "../../tests/world/projects/empty-project.ts";
import { gitFamily } from "./git-family.ts";

prepareEmptyProject();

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
    const { gitCloneRepo, gitCreateBranch, gitFindPushTarget, gitListOpenWork, gitOpenPullRequest } = gitFamily(data)();
    const cloned = await gitCloneRepo({ url: address() });
    expect(cloned).toEqual({ ok: true, name: "tea", path: join(data.path, "projects/tea-2") });
    const cwd = cloned.ok ? cloned.path : "";
    data.database.run("INSERT INTO projects (id, path, record, is_active) VALUES ('clone', ?, '{}', 0)", [cwd]);
    expect(await gitFindPushTarget({ cwd })).toEqual({ ok: false, error: expect.stringContaining('"main" is the main branch') });

    expect(await gitCreateBranch({ cwd, name: "discount" })).toEqual({ ok: true, branch: "discount" });
    for (const name of ["kept.txt", "new.txt", "built.js", ".gitignore"]) writeFileSync(join(cwd, name), name === ".gitignore" ? "built.js\n" : name);
    const commit = ["-c", "user.name=Ann", "-c", "user.email=ann@shop.test", "commit", "-qm"];
    for (const step of [["add", "kept.txt"], [...commit, "Keep"], ["branch", "idea"], [...commit, "Kept", "--amend"]]) execFileSync("git", step, { cwd });
    writeFileSync(join(cwd, "kept.txt"), "changed");
    execFileSync("git", ["-c", "user.name=Ann", "-c", "user.email=ann@shop.test", "stash", "push", "-qm", "tea prices"], { cwd });
    expect(await gitListOpenWork({ cwd })).toEqual({ ok: true, uncommitted: [".gitignore", "new.txt"], staged: [], ignored: ["built.js"], unpushed: ["kept.txt"], unmerged: ["idea"], stashed: [expect.stringContaining("tea prices")], pushesTo: "", servers: [expect.stringMatching(/^origin .*tea/)] });
    execFileSync("sh", ["-c", "git switch -qc wages; echo 4000 > wages.csv; git add wages.csv; git -c user.name=Ann -c user.email=ann@shop.test commit -qm Wages; git switch -q discount; git remote add public ../public"], { cwd });
    expect(await gitListOpenWork({ cwd, server: "origin", branches: "all" })).toMatchObject({ unpushed: ["wages.csv", "kept.txt"] });
    expect(await gitListOpenWork({ cwd, server: "public", branches: ["discount"] })).toMatchObject({ unpushed: expect.not.arrayContaining(["wages.csv"]) });
    execFileSync("git", ["config", "remote.public.push", "refs/heads/*:refs/heads/*"], { cwd });
    expect(await gitListOpenWork({ cwd, server: "public" })).toMatchObject({ unpushed: expect.arrayContaining(["wages.csv", "kept.txt"]) });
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
