import { execFileSync } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { importOf, prepareKilledHost, runAndKill } from "../../tests/world/killed-host.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";

const fileCount = 400;
let folder: string;

prepareKilledHost(["host/checkpoints/checkpoint-store.ts", "host/git/commit-work.ts"]);
beforeAll(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-killed-")));
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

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

const inHost = (script: string) => `
  ${importOf("CheckpointStore", "checkpoint-store")}${importOf("commitFiles", "commit-work")}
  const folder = ${JSON.stringify(folder)};
  console.log("begins");
  ${script}
`;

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
    await runAndKill(inHost(`await new CheckpointStore(folder).rewind(${JSON.stringify(tag)}, {}, new Date());`), { afterMs });
    expect([...textsNow()].filter((text) => text !== "first" && text !== "program")).toEqual([]);
    const { undos } = await store.list();
    if (undos.length > known) await store.rewind(undos[0]?.undoRef ?? "", { isUndo: true }, new Date());
    expect(textsNow()).toEqual(new Set(["program"]));
  }

  for (const afterMs of [50, 100, 150, 250]) {
    writeAll(`program ${afterMs}`);
    await runAndKill(inHost(`await commitFiles(folder, ${JSON.stringify(names)}, "work");`), { afterMs });
    expect(textsNow()).toEqual(new Set([`program ${afterMs}`]));
    expect([git("show", ":owner.ts"), readFileSync(join(folder, "owner.ts"), "utf8")]).toEqual(["staged", "half-staged"]);
    // As git itself leaves it when it is killed.
    for (const name of readdirSync(join(folder, ".git")).filter((file) => file.endsWith(".lock"))) rmSync(join(folder, ".git", name));
  }
});
