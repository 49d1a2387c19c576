import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, realpathSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { writeEnvVariable } from "./env-file.ts";

let folder: string;

beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-env-")));
  return () => rmSync(folder, { recursive: true, force: true });
});

const write = (name: string, text: string) => writeFileSync(join(folder, name), text);
const read = (name: string) => readFileSync(join(folder, name), "utf8");

test.each([
  ["", "KEY='new'\n"],
  ["A=1", "A=1\nKEY='new'\n"],
  ["A=1\r\nKEY=old\r\nB=2", "A=1\r\nKEY='new'\r\nB=2"],
  ["# KEY=old\nMY_KEY=1\nKEYS=2\n", "# KEY=old\nMY_KEY=1\nKEYS=2\nKEY='new'\n"],
  ["KEY=1\n export KEY = \"a\nb\" # mine\nB=2\n", "KEY=1\n export KEY='new' # mine\nB=2\n"],
  ["KEY=\"open\nB=\"2\"\n", "KEY='new'\nB=\"2\"\n"],
])("%j", async (before, after) => {
  write(".env", before);
  await writeEnvVariable(folder, "KEY", "new");
  expect(read(".env")).toBe(after);
});

test("a secret changes nothing but its own value", async () => {
  for (const name of ["", "1KEY", "A=1\nKEY", "KEY "]) await expect(writeEnvVariable(folder, name, "x")).rejects.toThrow("no name");
  await writeEnvVariable(folder, "KEY", "a$&$(id)\"`\nB=1");
  expect(read(".env")).toBe("KEY='a$&$(id)\"`\nB=1'\n");
  expect(statSync(join(folder, ".env")).mode & 0o777).toBe(0o600);
  await expect(writeEnvVariable(folder, "KEY", "it's $(id)")).rejects.toThrow("safely");
});

test("a secret goes where git leaves it alone, or nowhere", async () => {
  const git = (...args: string[]) => execFileSync("git", args, { cwd: folder });
  git("init", "--quiet");
  await expect(writeEnvVariable(folder, "KEY", "new")).rejects.toThrow("Add it to .gitignore");
  write(".gitignore", ".env*\n");
  expect(await writeEnvVariable(folder, "KEY", "new")).toBe(".env");
  // What git has once taken in, it goes on committing.
  git("add", "--force", ".env");
  expect(await writeEnvVariable(folder, "KEY", "newer")).toBe(".env.local");
  expect(read(".env")).toBe("KEY='new'\n");
});

test.skipIf(process.platform === "win32")("a pipe in place of the file is another program's", async () => {
  execFileSync("mkfifo", [join(folder, ".env")]);
  await expect(writeEnvVariable(folder, "KEY", "new")).rejects.toThrow("another program");
});
