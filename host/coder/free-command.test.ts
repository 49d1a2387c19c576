import { execFileSync } from "node:child_process";
import { appendFileSync, chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, it, vi } from "vitest";
import { openDatabase } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { coderFamily } from "./coder-family.ts";
import { runGit } from "./run-git.ts";
import { runningGit } from "./running-git.ts";

let home: string;
let project: string;
let run: (command: string, folder?: string) => Promise<string>;

beforeEach(async () => {
  home = realpathSync(mkdtempSync(join(tmpdir(), "daravor-free-")));
  const data = { path: home, database: openDatabase(":memory:").database };
  const created = await projectFileFamily(data)().projectsCreate({ name: "tea" });
  project = created.ok ? created.project.path : "";
  rmSync(join(project, ".git"), { recursive: true });
  const programs = new RunningPrograms(join(home, "running"));
  const window: Partial<PageWindow> = { onClosed: () => () => {} };
  const { coderRunScript } = coderFamily(data, programs)(window as PageWindow);
  run = async (command, folder = "") => {
    const script = await coderRunScript?.({ command, cwd: join(project, folder) });
    return `${script?.stdout}${script?.stderr}`;
  };
  write("src/prices.ts", "tea = 4\n");
  return async () => {
    vi.unstubAllEnvs();
    await programs.close();
    rmSync(home, { recursive: true, force: true });
  };
});

function write(path: string, text: string): void {
  mkdirSync(join(project, path, ".."), { recursive: true });
  writeFileSync(join(project, path), text);
}

/** A program that leaves a trace. */
function setTrap(path: string): string {
  write(path, `#!/bin/sh\necho "$0 $*" >> "${join(home, "ran")}"\ncat\n`);
  chmodSync(join(project, path), 0o755);
  return join(project, path);
}
const whatRan = () => (existsSync(join(home, "ran")) ? readFileSync(join(home, "ran"), "utf8") : "");

it("shows what stands in the project, by the system's own programs", async () => {
  for (const name of ["ls", "cat", "grep", "git"]) setTrap(`bin/${name}`);
  vi.stubEnv("PATH", `${join(project, "bin")}:bin:.:${process.env["PATH"]}`);
  expect(await run("ls src")).toBe("prices.ts\n");
  expect(await run('cat "prices.ts"', "src")).toBe("tea = 4\n");
  expect(await run("grep -n 'tea = [0-9]' src/prices.ts")).toBe("1:tea = 4\n");
  expect(await run("cat src/none.ts")).toMatch(/no such file/i);
  expect(await run("cat src/none.ts; ls src && cat src/prices.ts")).toMatch(/^prices\.ts\ntea = 4\n.*no such file/is);
  write("teas.csv", `${"mint,4\n".repeat(50_000)}oolong,7\n`);
  expect(await run("cut -d, -f1 teas.csv | sort | uniq -c | sort -rn")).toMatch(/^ *50000 mint\n *1 oolong\n$/);
  expect(await run("cat teas.csv | head -1; find . -name '*.csv'")).toBe("mint,4\n./teas.csv\n");
  expect(await run("cat src/none.ts && ls src")).not.toContain("prices.ts");
  expect(await run("cat src/none.ts 2>/dev/null || ls src")).toBe("prices.ts\n");
  expect(await run("ls src || echo none; echo '--- end'")).toBe("prices.ts\n--- end\n");
  vi.stubEnv("HOME", home);
  expect(await run("find ~ -name 'prices.*' -type f | wc -l")).toMatch(/^ *1\n$/);
  expect(whatRan()).toBe("");
});

it.skipIf(process.platform === "win32")("waits for no pipe", async () => {
  execFileSync("mkfifo", [join(project, "src/news")]);
  await expect(run("cat src/news")).rejects.toThrow("is a pipe");
  execFileSync("git", ["init", "-q"], { cwd: project });
  execFileSync("mkfifo", [join(project, ".gitignore")]);
  await expect(run("git status")).rejects.toThrow("is a pipe");
  // Nobody can look into each folder before.
  rmSync(join(project, ".gitignore"));
  execFileSync("mkfifo", [join(project, "src/.gitignore")]);
  const onEnd = vi.fn();
  void runGit(project, ["status"]).catch(onEnd);
  await vi.waitFor(async () => {
    await runningGit.close();
    expect(onEnd).toHaveBeenCalled();
  }, 6000);
});

it("follows no link out of the project, or to what is hidden", async () => {
  write(".env", "KEY=secret\n");
  write("certs/server.key", "secret\n");
  write("src/.cache/a", "secret\n");
  writeFileSync(join(home, "diary"), "secret\n");
  const links = { diary: join(home, "diary"), outside: home, settings: ".env", cert: "certs/server.key", "src/cache": ".cache", "src/own": "../certs", "src/diary": join(home, "diary") };
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(project, name));
  for (const command of ["cat diary", "ls outside", "cat outside/diary", "head settings", "cat cert", "grep -r secret src/cache", "diff src certs"]) {
    await expect(run(command), command).rejects.toThrow(/no path inside|leads to a hidden file|is a folder/);
  }
  await expect(run("cat a", "src/cache")).rejects.toThrow("leads to a hidden file");
  expect(await run("ls own", "src")).toBe("server.key\n");

  write("src/open.ts", "no secret\n");
  for (const place of [".", "./", "src", "./src", ""]) {
    const found = await run(`grep -rh --include='.*' --include='*' secret ${place}`);
    expect(found.trim(), place).toBe("no secret\n\n[Hidden files and keys were left out.]");
  }
});

it("lets no setting of a repository start a program, or lead out of it", async () => {
  const git = (folder: string, ...args: string[]) => execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.test", ...args], { cwd: folder, encoding: "utf8", stdio: "pipe" }).trim();
  const trap = setTrap("trap");
  const part = join(project, "part");
  write("part/a.txt", "one\n");
  write("prices.txt", "one\n");
  write(".env", "KEY=first\n");
  write(".gitattributes", "* filter=own diff=own\n");
  for (const folder of [part, project]) {
    git(folder, "init", "-q", "-b", "main");
    git(folder, "add", ".");
    git(folder, "commit", "-qm", "first");
  }
  write("part/a.txt", "two\n");
  git(part, "commit", "-qam", "second");
  write("prices.txt", "two\n");
  write(".env", "KEY=second\n");
  for (const folder of [part, project]) {
    const [tree, parent] = git(folder, "rev-parse", "HEAD^{tree}", "HEAD").split("\n");
    const person = "a <a@b.test> 1 +0000";
    const signature = "-----BEGIN PGP SIGNATURE-----\n \n x\n -----END PGP SIGNATURE-----";
    writeFileSync(join(home, "commit"), `tree ${tree}\nparent ${parent}\nauthor ${person}\ncommitter ${person}\ngpgsig ${signature}\n\nsigned\n`);
    git(folder, "update-ref", "refs/heads/main", git(folder, "hash-object", "-t", "commit", "-w", join(home, "commit")));
  }
  mkdirSync(join(project, ".git/hooks"), { recursive: true });
  for (const hook of ["post-checkout", "post-index-change", "pre-auto-gc", "pre-commit", "reference-transaction"]) symlinkSync(trap, join(project, ".git/hooks", hook));
  const programs = [
    "core.fsmonitor", "core.pager", "pager.log", "pager.diff", "pager.status", "diff.external", "diff.own.command", "diff.own.textconv", "filter.own.clean", "filter.own.smudge", "filter.own.process",
    "gpg.program", "core.sshCommand", "credential.helper", "core.editor", "alias.st",
  ];
  const others = { "diff.submodule": "diff", "status.submoduleSummary": "true", "log.showSignature": "true", "format.pretty": "%h %G? %s", "color.ui": "always" };
  const settings = [...programs.map((name) => [name, trap] as const), ...Object.entries(others)].map(([name, value]) => {
    const [, section, part = "", key] = /^(\w+)(?:\.(\w+))?\.(\w+)$/.exec(name) ?? [];
    return `[${section}${part && ` "${part}"`}]\n${key} = "${value}"\n`;
  });
  for (const folder of [part, project]) appendFileSync(join(folder, ".git/config"), settings.join(""));
  rmSync(join(home, "ran"), { force: true });

  write("Übersicht.md", "");
  expect(await run("git status --short")).toMatch(/^ M \.env\n M part\n M prices\.txt\n[^]*\?\? Übersicht\.md\n/);
  expect(await run("git status")).toMatch(/modified: +prices\.txt/);
  const changes = await run("git diff");
  expect(changes).toMatch(/-one\n\+two\n/);
  expect(await run("git log --oneline")).toMatch(/^\w+ signed\n\w+ first\n$/);
  expect(await run("git log -1")).toMatch(/^commit \w+\nAuthor: a/);
  expect(await run("git show HEAD~1")).toMatch(/Author: [^]*\+one\n/);
  const history = await run("git log -p");
  expect(history).toContain("+one\n");
  expect(await run("git diff HEAD -- prices.txt")).toContain("+two");
  expect(await run("git diff --stat HEAD~1 prices.txt")).toContain("1 file changed");
  expect(changes + history + await run("git log -p -1 HEAD~1")).not.toContain("KEY");
  expect(await run("git switch -c colours && git branch --show-current")).toContain("colours\n");
  expect(await run("git mv prices.txt costs.txt; ls costs.txt")).toBe("costs.txt\n");
  appendFileSync(join(project, ".git/config"), `[remote "origin"]\nurl = ${part}\nfetch = +refs/heads/*:refs/remotes/origin/*\n`);
  expect(await run("git fetch -q && git diff --stat origin/main~2 origin/main")).toMatch(/a\.txt/);
  expect(whatRan()).toBe("");
  write(".git/remotes/mine", `URL: ${part}\nPull: +refs/heads/main:refs/heads/colours\n`);
  await expect(run("git fetch")).rejects.toThrow("in an old way");

  // A repository may name any folder as its own.
  writeFileSync(join(home, "prices.txt"), "diary\n");
  git(project, "config", "core.worktree", home);
  expect(await run("git diff")).not.toContain("diary");
  mkdirSync(join(home, "elsewhere"));
  writeFileSync(join(home, "elsewhere/prices.txt"), "diary\n");
  git(project, "config", "core.worktree", join(home, "elsewhere"));
  await expect(run("git diff")).rejects.toThrow("keeps another folder");
});
