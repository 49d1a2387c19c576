/*
 * Kills a host at different moments while it changes many files of a project, restarts it, and
 * checks that the project is wholly in its old or its new state. The setup makes two commits whose
 * 150 part files say "old" and "new", plus unsaved work that must survive. Each test repeats the
 * operation with growing delays until one run gets through. An untouched outcome must equal the
 * starting state exactly, because the next round starts from it.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it } from "vitest";
import { importOf, prepareKilledHost, runAndKill } from "../../tests/world/killed-host.ts";
import { copyProject } from "../../tests/world/projects/copy-project.ts";
import { data, git, prepareEmptyProject, project, write } from "../../tests/world/projects/empty-project.ts";
import { builtPage } from "../server/built-page.ts";
import { startHost } from "../start-host.ts";

const parts = Array.from({ length: 150 }, (_, index) => `src/pages/cart/part-${index}.ts`);
const cartPage = "src/pages/CartPage.tsx";

prepareKilledHost(["host/checkpoints/whole-changes.ts", "host/git/fast-forward.ts", "host/worktrees/section-rewind.ts", "host/atlas/app-maps.ts"]);
prepareEmptyProject();

/** A cart of many files, as it was and as it is now, and work of the owner's that isn't saved. */
beforeEach(() => {
  copyProject("router-shop", project);
  // The slice cuts off the folder and ".ts", so "src/pages/cart/part-0.ts" is imported as
  // "./cart/part-0".
  const imports = parts.map((file, index) => `import { part${index} } from "./cart/${file.slice("src/pages/cart/".length, -3)}";\n`);
  write({ [cartPage]: `${imports.join("")}${readFileSync(join(project, cartPage), "utf8")}` });
  writeParts("old");
  commit("old");
  writeParts("new");
  commit("new");
  // One file is changed but not staged and another is staged but not committed, so both kinds of
  // unsaved work are covered.
  write({ "src/pages/About.tsx": "half of it", "staged.txt": "staged" });
  git("add", "staged.txt");
});

function writeParts(text: string): void {
  write(Object.fromEntries(parts.map((file, index) => [file, `export const part${index} = "${text}";\n`])));
}

function commit(message: string): void {
  git("add", ".");
  git("commit", "--quiet", "-m", message);
}

/**
 * Gives the distinct words of all part files: "old" or "new" when they agree, "old,new" when a
 * change stopped halfway.
 */
const textsNow = () => [...new Set(parts.map((file) => /"(\w*)";\n$/.exec(readFileSync(join(project, file), "utf8"))?.[1]))].join();
const stateNow = () => ({ text: textsNow(), subject: git("log", "-1", "--format=%s").trim(), status: git("status", "--porcelain", "--untracked-files=no") });
/**
 * A journal on disk shows that the change is under way, so a kill from then on meets work in
 * progress.
 */
const hasBegun = () => {
  const place = join(data.path, "whole-changes");
  return existsSync(place) && readdirSync(place).some((name) => existsSync(join(place, name, "journal.json")));
};
/**
 * Starting the host is what settles an interrupted change; it is closed again before the project
 * is looked at.
 */
const restart = async () => {
  const host = await startHost({ port: 0, dataFolder: data.path, chromiumFlags: [], page: builtPage(data.path) });
  await host.close();
};
/**
 * Builds the program for the process to be killed. The paths are put in as JSON, which quotes them
 * correctly as code.
 */
const inHost = (script: string) => `
  ${importOf("WholeChanges", "whole-changes")}${importOf("fastForward", "fast-forward")}
  ${importOf("rewindSection", "section-rewind")}${importOf("AppMaps", "app-maps")}
  const [data, project] = ${JSON.stringify([data.path, project])};
  const changes = new WholeChanges(data);
  console.log("begins");
  ${script}
`;

/** The last run ends by itself. */
const untilDone = 60_000;
/** On a busy machine, the first kill may come when all is done already. */
const tries = { retry: 2 };

it("a host killed during a merge leaves the project as before or as after", tries, async () => {
  const merged = git("rev-parse", "HEAD").trim();
  // The soft reset moves the branch back to "old" but leaves the new files staged. The stash then
  // puts just those files back, so the unsaved work stays and the merge can go forward to the hash
  // kept above.
  git("reset", "--quiet", "--soft", "HEAD~1");
  git("stash", "push", "--quiet", "--", ...parts);
  const before = stateNow();
  expect(before).toMatchObject({ text: "old", subject: "old" });
  const seen = new Set<string>();
  for (const afterMs of [0, 2, 5, 10, 20, 40, 80, 160, untilDone]) {
    await runAndKill(inHost(`await fastForward(changes, project, ${JSON.stringify(merged)}, "Merge");`), { afterMs, isReady: hasBegun });
    await restart();
    const now = stateNow();
    seen.add(now.text);
    // The subject of the last commit has to change together with the files, and the status shows
    // that the owner's unsaved work is as it was.
    expect(now).toEqual(now.text === "old" ? before : { text: "new", subject: "new", status: before.status });
    // A lock left behind by the killed process would block later git commands.
    expect(readdirSync(join(project, ".git")).filter((name) => /lock|studio/.test(name))).toEqual([]);
    if (now.text === "new") break;
  }
  // The order matters too: at least one kill was undone before a run got through, otherwise
  // nothing was tested.
  expect([...seen]).toEqual(["old", "new"]);
});

it("a host killed while it takes a section back leaves all of its files as before or as after", tries, async () => {
  const before = stateNow();
  const seen = new Set<string>();
  // `HEAD~1` is the commit in which the parts say "old", so here the change runs from "new" to
  // "old".
  const rewind = { project, slug: "cart", targetRef: "HEAD~1", includeSharedFiles: false, confirmSharedFiles: false, runTscGate: false };
  for (const afterMs of [0, 2, 5, 10, 20, 40, untilDone]) {
    await runAndKill(inHost(`
      await rewindSection({ changes, trials: data + "/worktrees", maps: new AppMaps() }, ${JSON.stringify(rewind)});
    `), { afterMs, isReady: hasBegun });
    await restart();
    const now = stateNow();
    seen.add(now.text);
    // "new" means that the section was put back, so the next delay can be tried. Anything else
    // ends the loop, and a mixture then fails below.
    if (now.text === "new") expect(now).toEqual(before);
    else break;
  }
  expect([...seen]).toEqual(["new", "old"]);
  // This page lies outside the section, so its unsaved text must outlast the kills and the
  // finished rewind.
  expect(readFileSync(join(project, "src/pages/About.tsx"), "utf8")).toBe("half of it");
});
