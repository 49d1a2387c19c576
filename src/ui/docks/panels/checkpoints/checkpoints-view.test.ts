// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { CheckpointOperations } from "#common/operations/checkpoint-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { checkpointsView, createCheckpoint, loadCheckpoints, restoreFile, rewindTo, toggleChanges } from "./checkpoints-view.ts";

const list = { ok: true as const, currentBranch: "main", dirtyTrackedCount: 0, checkpoints: [], lastUndo: null, undos: [] };
const shell = {
  checkpointList: vi.fn<CheckpointOperations["checkpointList"]>(async () => list),
  checkpointCreate: vi.fn<CheckpointOperations["checkpointCreate"]>(async () => ({ ok: true, tag: "t-1", commitShort: "abc", currentBranch: "main", repoGraphMs: 7 })),
  checkpointDiff: vi.fn<CheckpointOperations["checkpointDiff"]>(async ({ tag }) => ({ ok: true, files: [{ filePath: `${tag}.ts`, change: "added", patch: "" }] })),
  checkpointRewind: vi.fn<CheckpointOperations["checkpointRewind"]>(async ({ targetTag }) => ({ ok: true, restoredFrom: targetTag, currentBranch: "main", undoRef: "u" })),
  checkpointRestoreFile: vi.fn<CheckpointOperations["checkpointRestoreFile"]>(async () => ({ ok: false, error: "" })),
};
const shown = () => {
  const { openTag, files, status, running } = checkpointsView.getState();
  return { openTag, files: files.map(({ filePath }) => filePath), status: status?.text, undoRef: status?.undoRef, running };
};

beforeEach(async () => {
  setShellBridge(shell as Partial<ShellBridge> as ShellBridge);
  await loadCheckpoints("/other");
  await loadCheckpoints("/tea");
});

it("tells of each action as it went, and shows what has changed as it stands afterwards", async () => {
  expect(await createCheckpoint("  ")).toBe(true);
  expect(shell.checkpointCreate).toHaveBeenCalledWith({ cwd: "/tea", label: "studio-checkpoint" });
  expect(shown().status).toBe("Saved t-1 (abc) on main • repo-graph synced in 7ms");

  await toggleChanges("one");
  await toggleChanges("two");
  expect(shown()).toMatchObject({ openTag: "two", files: ["two.ts"] });
  shell.checkpointDiff.mockResolvedValueOnce({ ok: true, files: [] });
  await rewindTo("one");
  expect(shown()).toEqual({
    openTag: "two", files: [], undoRef: "u", running: [],
    status: "Rewound tracked files to one on branch main (.env & .daravor preserved • repo-graph updated in 0ms).",
  });
  await rewindTo("u", true);
  expect(shown()).toMatchObject({ status: expect.stringMatching(/^Undid rewind to u/), undoRef: undefined });
  await restoreFile("one", "a.ts");
  expect(shown().status).toBe("Failed to restore a.ts");
  await toggleChanges("two");
  expect(shown()).toMatchObject({ openTag: null, files: [] });
});

it("does all that is asked of it in a hurry, each once, and shows the changes that were asked for last", async () => {
  const answers: (() => void)[] = [];
  shell.checkpointDiff.mockImplementation(({ tag }) => new Promise((resolve) => answers.push(() => resolve({ ok: true, files: [{ filePath: `${tag}.ts`, change: "added", patch: "" }] }))));
  const asked = [toggleChanges("one"), toggleChanges("two")];
  shell.checkpointRewind.mockClear();
  shell.checkpointRestoreFile.mockClear();
  shell.checkpointRewind.mockResolvedValueOnce({ ok: false, error: "" });
  const work = [rewindTo("three"), rewindTo("three"), restoreFile("one", "a.ts"), restoreFile("one", "b.ts")];
  await vi.waitFor(() => expect(answers.length).toBeGreaterThan(4));
  answers.toReversed().forEach((answer) => answer());
  await Promise.all([...asked, ...work]);
  expect(shown()).toMatchObject({ openTag: "two", files: ["two.ts"], running: [] });
  expect([shell.checkpointRewind, shell.checkpointRestoreFile].map(({ mock }) => mock.calls.length)).toEqual([1, 2]);
});

it("tells nothing of a project that the owner has left meanwhile, and does nothing without the shell", async () => {
  const rewinding = rewindTo("one");
  await loadCheckpoints("/other");
  await rewinding;
  expect(shown()).toMatchObject({ status: undefined, running: [] });
  expect(checkpointsView.getState().cwd).toBe("/other");
  setShellBridge(null);
  expect(await createCheckpoint("x")).toBe(false);
  expect(shown().status).toBeUndefined();
});
