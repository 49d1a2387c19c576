import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import { afterAll, beforeAll, expect, it } from "vitest";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";

const bundle = resolve("node_modules/.cache", `host-git-${process.pid}`);
const fileCount = 400;
let folder: string;

beforeAll(async () => {
  await build({
    configFile: false,
    logLevel: "error",
    build: {
      ssr: true, outDir: bundle, target: "node20",
      rollupOptions: {
        input: ["host/checkpoints/checkpoint-store.ts", "host/git/commit-work.ts"],
        output: { entryFileNames: "[name].js" }, preserveEntrySignatures: "strict",
      },
    },
  });
  folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-killed-")));
});
afterAll(() => {
  for (const path of [bundle, folder]) rmSync(path, { recursive: true, force: true });
});

const git = (...args: string[]) =>
  execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.test", ...args], { cwd: folder, encoding: "utf8", stdio: "pipe" });

const nameOf = (index: number) => `file-${index}.ts`;
const names = Array.from({ length: fileCount }, (_, index) => nameOf(index));

function writeAll(text: string): void {
  for (const name of names) writeFileSync(join(folder, name), `${text} ${name}\n`);
}

/** The first word of each file. */
function textsNow(): Set<string> {
  return new Set(names.map((name) => {
    const text = readFileSync(join(folder, name), "utf8");
    return text.endsWith(` ${name}\n`) ? text.slice(0, -name.length - 2) : `broken: ${text}`;
  }));
}

/** Runs a script in a host of its own, which dies with every git command that it has started. */
async function runAndKill(script: string, afterMs: number): Promise<void> {
  const imports = `
    import { CheckpointStore } from ${JSON.stringify(join(bundle, "checkpoint-store.js"))};
    import { commitFiles } from ${JSON.stringify(join(bundle, "commit-work.js"))};
    const folder = ${JSON.stringify(folder)};
    console.log("begins");
  `;
  const host = spawn(process.execPath, ["--input-type=module", "-e", imports + script], { stdio: ["ignore", "pipe", "inherit"], detached: true });
  const ended = once(host, "exit");
  await once(host.stdout, "data");
  const timer = setTimeout(() => process.kill(-Number(host.pid), "SIGKILL"), afterMs);
  await ended;
  clearTimeout(timer);
}

it("a host killed while it takes work back or commits it loses none", async () => {
  git("init", "-q");
  writeAll("first");
  writeFileSync(join(folder, "owner.ts"), "first");
  git("add", ".");
  git("commit", "-qm", "first");
  writeFileSync(join(folder, "owner.ts"), "staged");
  git("add", "owner.ts");
  writeFileSync(join(folder, "owner.ts"), "half-staged");
  const store = new CheckpointStore(folder);
  const { tag } = await store.create("before", new Date());

  for (const afterMs of [200, 250, 300, 350, 500]) {
    writeAll("program");
    const known = (await store.list()).undos.length;
    await runAndKill(`await new CheckpointStore(folder).rewind(${JSON.stringify(tag)}, {}, new Date());`, afterMs);
    expect([...textsNow()].filter((text) => text !== "first" && text !== "program")).toEqual([]);
    const { undos } = await store.list();
    if (undos.length > known) await store.rewind(undos[0]?.undoRef ?? "", { isUndo: true }, new Date());
    expect(textsNow()).toEqual(new Set(["program"]));
  }

  for (const afterMs of [50, 100, 150, 250]) {
    writeAll(`program ${afterMs}`);
    await runAndKill(`await commitFiles(folder, ${JSON.stringify(names)}, "work");`, afterMs);
    expect(textsNow()).toEqual(new Set([`program ${afterMs}`]));
    expect([git("show", ":owner.ts"), readFileSync(join(folder, "owner.ts"), "utf8")]).toEqual(["staged", "half-staged"]);
    // As git itself leaves it when it is killed.
    for (const name of readdirSync(join(folder, ".git")).filter((file) => file.endsWith(".lock"))) rmSync(join(folder, ".git", name));
  }
});
