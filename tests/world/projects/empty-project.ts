/*
 * Gives each test a temporary folder that is both its data path and its HOME, a database in
 * memory, and a project that is created in the usual way and then emptied. A test file calls
 * prepareEmptyProject once; its hooks set data and project anew before each test, so read them
 * inside a test and not while the file loads. The other helpers work on whichever project is
 * current.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, vi } from "vitest";
import { checkpointFamily } from "../../../host/checkpoints/checkpoint-family.ts";
import { openDatabase } from "../../../host/data/database.ts";
import { projectFileFamily } from "../../../host/projects/project-file-family.ts";

export let data: { path: string; database: ReturnType<typeof openDatabase>["database"] };
/** The folder of a project without files. */
export let project: string;

/** Gives each test of a file its own project, and an owner who hasn't told git his name. */
export function prepareEmptyProject(): void {
  beforeEach(async () => {
    data = { path: realpathSync(mkdtempSync(join(tmpdir(), "daravor-git-"))), database: openDatabase(":memory:").database };
    vi.stubEnv("HOME", data.path);
    vi.stubEnv("GIT_CONFIG_NOSYSTEM", "1");
    // With useConfigOnly git refuses to guess a name and mail from the machine, so a commit
    // without an identity fails.
    writeFileSync(join(data.path, ".gitconfig"), "[user]\n\tuseConfigOnly = true\n");
    const created = await projectFileFamily(data)().projectsCreate({ name: "tea" });
    project = created.ok ? created.project.path : "";
    // Hidden entries are listed too, so a .git folder would go as well.
    for (const name of readdirSync(project)) rmSync(join(project, name), { recursive: true });
  });
  afterEach(() => {
    vi.unstubAllEnvs();
    rmSync(data.path, { recursive: true, force: true });
  });
}

/**
 * The -c options name an owner for this one command and leave the configuration as it is. A
 * command that fails throws.
 */
export const git = (...args: string[]): string =>
  execFileSync("git", ["-c", "user.name=Owner", "-c", "user.email=owner@shop.test", ...args], { cwd: project, encoding: "utf8", stdio: "pipe" });

export function write(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    // The ".." drops the file's own name: for "src/a.ts" this makes the folder src.
    mkdirSync(join(project, name, ".."), { recursive: true });
    writeFileSync(join(project, name), text);
  }
}

export async function checkpoint(): Promise<string> {
  const saved = await checkpointFamily(data)().checkpointCreate({ cwd: project, label: "Before" });
  return saved.ok ? saved.tag : saved.error;
}
