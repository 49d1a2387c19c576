import type { CheckpointFileChange, CheckpointOperations } from "#common/operations/checkpoint-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { turnBackWork } from "#plans/project/turn-back-work.ts";
import { describeTurn, followRewind, listChanges, type ProjectChange } from "#projects/take-back.ts";

type CheckpointList = Extract<Awaited<ReturnType<CheckpointOperations["checkpointList"]>>, { ok: true }>;

interface CheckpointsView {
  /** The project's folder. */
  cwd: string;
  list: CheckpointList | null;
  /** What was changed for the owner. */
  changes: readonly ProjectChange[];
  /** Why there is no list. */
  listError: string;
  /** The checkpoint whose changes are shown. */
  openTag: string | null;
  files: readonly CheckpointFileChange[];
  /** The checkpoint that is compared with the folder. */
  comparing: string | null;
  /** "__create__", a checkpoint's tag, a change's request, or "<tag>::<file>" while a file is put back. The host does one after the other. */
  running: readonly string[];
  status: { tone: "ok" | "warn"; text: string; undoRef?: string } | null;
}

const empty: CheckpointsView = { cwd: "", list: null, changes: [], listError: "", openTag: null, files: [], comparing: null, running: [], status: null };
const view = observable(empty);
/** What the panel shows. It stays while another tab is open. */
export const checkpointsView: Observable<CheckpointsView> = view;

export async function loadCheckpoints(cwd: string): Promise<void> {
  const { cwd: before, status } = view.getState();
  if (cwd !== before) view.update({ ...empty, cwd });
  // What it offers to undo stays at hand.
  else if (!status?.undoRef) dismissStatus();
  await readList(cwd);
}

async function readList(cwd: string): Promise<void> {
  const [list, changes] = await Promise.all([answerOf(getShellBridge()?.checkpointList?.({ cwd })), listChanges({ path: cwd })]);
  if (list) patch(cwd, { changes, ...(list.ok ? { list, listError: "" } : { list: null, listError: list.error }) });
}

/** Tells whether it was saved. */
export async function createCheckpoint(typedLabel: string): Promise<boolean> {
  const { cwd } = view.getState();
  const saved = await run(cwd, "__create__", (shell) => shell.checkpointCreate?.({ cwd, label: typedLabel.trim() || "studio-checkpoint" }));
  if (!saved) return false;
  if (!saved.ok) {
    warn(cwd, saved.error || "Failed to create checkpoint");
    return false;
  }
  const graph = typeof saved.repoGraphMs === "number" ? ` • repo-graph synced in ${saved.repoGraphMs}ms` : "";
  patch(cwd, { status: { tone: "ok", text: `Saved ${saved.tag} (${saved.commitShort}) on ${saved.currentBranch}${graph}` } });
  await readList(cwd);
  return true;
}

export async function toggleChanges(tag: string): Promise<void> {
  const { cwd, openTag, comparing } = view.getState();
  if (tag === (comparing ?? openTag)) patch(cwd, { openTag: null, files: [], comparing: null });
  else await showChanges(tag);
}

let lastComparison = 0;

/** The one that the owner asks for last is shown. */
async function showChanges(tag: string): Promise<void> {
  const { cwd } = view.getState();
  const compare = getShellBridge()?.checkpointDiff;
  if (!compare) return;
  const comparison = ++lastComparison;
  patch(cwd, { comparing: tag });
  const changes = await compare({ cwd, tag }).catch(asFailure);
  if (comparison !== lastComparison || view.getState().comparing !== tag) return;
  patch(cwd, { comparing: null });
  if (changes.ok) patch(cwd, { openTag: tag, files: changes.files });
  else warn(cwd, changes.error || `Unable to compute diff for ${tag}`);
}

/** Puts the project's files back as the checkpoint holds them, or takes that back. */
export async function rewindTo(targetTag: string, isUndo = false): Promise<void> {
  const { cwd } = view.getState();
  const rewound = await run(cwd, targetTag, (shell) => shell.checkpointRewind?.({ cwd, targetTag, isUndo }));
  if (!rewound) return;
  if (rewound.ok) {
    await followRewind(cwd);
    const { restoredFrom, currentBranch, repoGraphMs = 0, undoRef } = rewound;
    const done = isUndo ? "Undid rewind" : "Rewound tracked files";
    const text = `${done} to ${restoredFrom} on branch ${currentBranch} (.env & .daravor preserved • repo-graph updated in ${repoGraphMs}ms).`;
    patch(cwd, { status: { tone: "ok", text, ...(!isUndo && { undoRef }) } });
  } else {
    warn(cwd, rewound.error || "Rewind failed");
  }
  await showNow(cwd);
}

export async function restoreFile(targetTag: string, filePath: string): Promise<void> {
  const { cwd } = view.getState();
  const restored = await run(cwd, `${targetTag}::${filePath}`, (shell) => shell.checkpointRestoreFile?.({ cwd, targetTag, filePath }));
  if (!restored) return;
  if (restored.ok) {
    const text = `Restored ${filePath} from ${targetTag} (repo-graph updated in ${restored.repoGraphMs ?? 0}ms).`;
    patch(cwd, { status: { tone: "ok", text, undoRef: restored.undoRef } });
  } else {
    warn(cwd, restored.error || `Failed to restore ${filePath}`);
  }
  await showNow(cwd);
}

/** Takes back what was changed for a request, or brings it back. */
export async function turnBack(change: ProjectChange): Promise<void> {
  const { cwd } = view.getState();
  const turned = await run(cwd, change.request, () => turnBackWork(change));
  if (!turned) return;
  if (turned.ok) patch(cwd, { status: { tone: turned.left.length > 0 ? "warn" : "ok", text: describeTurn(turned, change.title) } });
  else warn(cwd, turned.error);
  await showNow(cwd);
}

export function dismissStatus(): void {
  view.update((current) => ({ ...current, status: null }));
}

/** The list, and the changes that are open, as the folder stands now. */
async function showNow(cwd: string): Promise<void> {
  await readList(cwd);
  const { openTag, comparing } = view.getState();
  const shown = comparing ?? openTag;
  if (shown) await showChanges(shown);
}

/** Null where the shell can't do it, or is at it already. */
async function run<Success extends object>(
  cwd: string, key: string, call: (shell: ShellBridge) => Promise<Outcome<Success>> | undefined,
): Promise<Outcome<Success> | null> {
  const shell = getShellBridge();
  if (!shell || view.getState().running.includes(key)) return null;
  patch(cwd, { running: [...view.getState().running, key] });
  const answer = await answerOf(call(shell));
  patch(cwd, { running: view.getState().running.filter((other) => other !== key) });
  return answer ?? null;
}

async function answerOf<Success extends object>(call: Promise<Outcome<Success>> | undefined): Promise<Outcome<Success> | undefined> {
  return call?.catch(asFailure);
}

function warn(cwd: string, text: string): void {
  patch(cwd, { status: { tone: "warn", text } });
}

/** Unless the owner has turned to another project. */
function patch(cwd: string, change: Partial<CheckpointsView>): void {
  view.update((current) => (current.cwd === cwd ? { ...current, ...change } : current));
}
