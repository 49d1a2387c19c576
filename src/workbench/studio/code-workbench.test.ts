// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { getShellBridge, setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { BlueprintFileRef } from "#plans/blueprint/blueprint-blocks.ts";
import { codeWorkbench } from "./code-workbench.ts";
import { getStagedEditDetail, stageFileEdit } from "./staged-edits.ts";

let files: Record<string, string>;
/** Happens while the disk is at work. */
let meanwhile = () => {};
/**
 * The hook is put back before it runs, so it happens once, and one that itself reaches the disk
 * doesn't set itself off again.
 */
const atWork = async () => {
  const happens = meanwhile;
  meanwhile = () => {};
  happens();
};
const file = () => codeWorkbench.getState().file;
/**
 * dispatchEvent gives false when a listener has called preventDefault, which is how a page asks
 * before it is left; without cancelable it would give true regardless.
 */
const isAskedOnLeaving = () => !globalThis.dispatchEvent(new Event("beforeunload", { cancelable: true }));

// The workbench is one shared object, so a test has to be brought back to the tea project with its
// README open. That is also why some tests end by taking back what was typed.
beforeEach(async () => {
  files = { "/tea/README.md": "Tea", "/tea/a.ts": "a", "/cups/README.md": "Cups" };
  setShellBridge({
    async readWorkbenchFile({ cwd, relPath }) {
      await atWork();
      const content = files[`${cwd}/${relPath}`];
      return { ok: true, exists: content !== undefined, content: content ?? "" };
    },
    async projectsWriteFile({ projectPath, relativePath, content }) {
      files[`${projectPath}/${relativePath}`] = content;
      await atWork();
      return { ok: true, files: [] };
    },
    async studioAcceptStaged() {
      await atWork();
      return { ok: false, appliedFiles: [], pausedForHumanGate: ["package.json"] };
    },
  } as Partial<ShellBridge> as ShellBridge);
  await codeWorkbench.turnTo("/tea");
  await codeWorkbench.openFile("README.md");
});

it("keeps what the owner types while the next file opens", async () => {
  // The typing falls into the reading of a.ts, so the file that is being fetched must not replace
  // the one with unsaved text.
  meanwhile = () => codeWorkbench.edit("Green tea");
  await codeWorkbench.openFile("a.ts");
  expect(file()).toMatchObject({ relPath: "README.md", buffer: "Green tea" });
  codeWorkbench.takeBack();
});

it("shows no file of the project that he has just left", async () => {
  meanwhile = () => void codeWorkbench.turnTo("/cups");
  await codeWorkbench.openFile("a.ts");
  expect(codeWorkbench.getState()).toMatchObject({ cwd: "/cups", file: null });
});

it("knows in which project a file was saved that both have", async () => {
  codeWorkbench.edit("Green tea");
  // Both projects have a README.md. The switch falls into the save, which must still reach the
  // file in tea and must not pass its text on to the one in cups, nor leave anything that counts
  // as unsaved.
  meanwhile = () => void codeWorkbench.turnTo("/cups");
  await codeWorkbench.save();
  await codeWorkbench.openFile("README.md");
  expect(file()).toMatchObject({ saved: "Cups", buffer: "Cups" });
  expect(isAskedOnLeaving()).toBe(false);
  expect(files).toMatchObject({ "/tea/README.md": "Green tea", "/cups/README.md": "Cups" });
});

it("brings a dropped proposal back with what he had typed into it", async () => {
  const plan = { planId: "plan_tea", title: "Tea" };
  await codeWorkbench.stageSectionDraft({ relPath: "a.ts", sectionHeading: "Cart", routes: [] } as unknown as BlueprintFileRef, plan);
  codeWorkbench.edit("typed");
  // Rejecting closes the file and empties the list, and gives back a function that undoes it. The
  // test never saves the typed text, so the undo has to bring it along.
  const bringBack = await codeWorkbench.reject(plan.planId, ["a.ts"]);
  expect(codeWorkbench.getState()).toMatchObject({ file: null, staged: [] });
  await bringBack?.();
  await codeWorkbench.openStaged({ planId: plan.planId, relPath: "a.ts" });
  expect(file()?.buffer).toBe("typed");
});

it("asks about files only in the project that they belong to", async () => {
  // The hook spends itself in the first accept, so the second runs undisturbed and shows that the
  // same answer does pause the project that asked.
  meanwhile = () => void codeWorkbench.turnTo("/cups");
  await codeWorkbench.accept("plan", ["package.json"]);
  expect(codeWorkbench.getState()).toMatchObject({ cwd: "/cups", paused: null, status: null });
  await codeWorkbench.turnTo("/tea");
  await codeWorkbench.accept("plan", ["package.json"]);
  expect(codeWorkbench.getState().paused).toMatchObject({ waiting: ["package.json"] });
});

it("writes over no draft that somebody else has changed meanwhile", async () => {
  const plan = { planId: "plan_cart", title: "Cart" };
  await codeWorkbench.stageSectionDraft({ relPath: "a.ts", sectionHeading: "Cart", routes: [] } as unknown as BlueprintFileRef, plan);
  codeWorkbench.edit("his");
  // Staged while the owner's text is still unsaved in the editor. Saving then has to keep both
  // versions: his in the buffer, the agent's in the draft.
  await stageFileEdit({ cwd: "/tea", planId: plan.planId, relPath: "a.ts", proposedContent: "the agent's" });
  await codeWorkbench.save();
  expect(codeWorkbench.getState()).toMatchObject({ file: { buffer: "his" }, status: { tone: "crimson" } });
  expect(await getStagedEditDetail({ cwd: "/tea", planId: plan.planId, relPath: "a.ts" })).toMatchObject({ stagedContent: "the agent's" });
  codeWorkbench.takeBack();
});

// The script reports ok in each row, so the printed counts alone tell a pass from a skip. One
// passed test outweighs three skipped ones, and “skipped 0” is no skip.
it.each([
  ["# tests 1\n# pass 1\n# skipped 0", "“pays” passed."],
  ["# tests 4\n# pass 0\n# fail 0\n# skipped 4", "“pays” was skipped"],
  [" Test Files  1 passed (1)\n      Tests  1 passed | 3 skipped (4)", "“pays” passed."],
  [" Test Files  1 skipped (1)\n      Tests  4 skipped (4)", "“pays” was skipped"],
  ["Tests:       5 skipped, 5 total", "“pays” was skipped"],
  ["===== 1 skipped in 0.02s =====", "“pays” was skipped"],
  ["===== 1 passed, 2 skipped in 0.02s =====", "“pays” passed."],
])("runs a test of what he reads, and tells how it ended: %j", async (stdout, status) => {
  let tested = "";
  codeWorkbench.edit("typed");
  setShellBridge({ ...getShellBridge(), async coderRunScript() {
    // Read while the script runs, which shows that typed text reaches the disk before the test
    // starts.
    tested = files["/tea/README.md"] ?? "";
    return { ok: true, stdout, stderr: "" };
  } } as unknown as ShellBridge);
  await codeWorkbench.runTest({ name: "pays", kind: "it", line: 1, runCommand: "" });
  expect(tested).toBe("typed");
  expect(codeWorkbench.getState().status?.text).toContain(status);
});

// The import in the typed text decides: vitest replaces the given command with the npm script,
// node:test leaves it as it is.
it.each([
  ['import { it } from "vitest";', "npm run test -- x"],
  ['import { it } from "node:test";', "node --test x"],
])("leaves a test that begins with %j to the program that it is written for", async (text, expected) => {
  let ran = "";
  codeWorkbench.edit(text);
  setShellBridge({ ...getShellBridge(), async coderRunScript({ command }: { command: string }) {
    ran = command;
    return { ok: true, stdout: "", stderr: "" };
  } } as unknown as ShellBridge);
  await codeWorkbench.runTest({ name: "pays", kind: "it", line: 1, runCommand: "node --test x" });
  expect(ran).toBe(expected);
});

// The rows cover a position after the name, other capitals, a bare name with one match in a
// folder, and one with two matches, in src and lib, where the file already open stays.
it.each([
  ["./a.ts:3:1", "a.ts"],
  ["readme.md", "README.md"],
  ["cart.ts", "src/cart.ts"],
  ["index.ts", "README.md"],
])("opens the file that %s means", async (path, opened) => {
  files = { ...files, "/tea/src/cart.ts": "", "/tea/src/index.ts": "", "/tea/lib/index.ts": "" };
  const named = Object.keys(files).map((name) => name.replace("/tea/", ""));
  setShellBridge({ ...getShellBridge(), coderListRepoFiles: async () => ({ ok: true, files: named }) } as unknown as ShellBridge);
  await codeWorkbench.openFile(path);
  expect(file()?.relPath).toBe(opened);
});

// The cause is preferred to npm's closing remark; expected and received are put together when both
// are there, and with just one of them the error line is told.
it.each([
  ['npm error Missing script: "test"\nnpm error A complete log of this run can be found in: /x', 'Missing script: "test"'],
  ["● pays\n  expect(received).toBe(expected)\n  Expected: 2\n  Received: 1\nTests: 1 failed\nRan all test suites.", "Expected: 2, Received: 1"],
  ["AssertionError: expected 1 to be 2\nExpected: 2\nDone", "failed: AssertionError: expected 1 to be 2"],
])("tells why a test failed: %j", async (stderr, reason) => {
  setShellBridge({ ...getShellBridge(), coderRunScript: async () => ({ ok: false, stdout: "", stderr }) } as unknown as ShellBridge);
  await codeWorkbench.runTest({ name: "pays", kind: "it", line: 1, runCommand: "" });
  expect(codeWorkbench.getState().status?.text).toContain(reason);
});

it("saves also while something else is at work", async () => {
  codeWorkbench.edit("Green tea");
  // Not awaited, so the save begins while the accept is still under way.
  void codeWorkbench.accept("plan", ["package.json"]);
  await codeWorkbench.save();
  expect(files["/tea/README.md"]).toBe("Green tea");
});
