import type { StagedDiagnostic, StagedEditEntry } from "#common/operations/studio-operations.ts";
import { normalizeRepoPath } from "#common/projects/repo-path.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import type { BlueprintFileRef } from "#plans/blueprint/blueprint-blocks.ts";
import { newFileText } from "./new-file-text.ts";
import { turnChecksTo } from "./security/check-project.ts";
import { securityShield } from "./security/security-shield.ts";
import type { DiscoveredTest } from "./test-discovery.ts";
import { acceptStagedEdits, findMeantFile, getStagedEditDetail, listStagedEdits, rejectStagedEdits, stageFileEdit } from "./staged-edits.ts";

/** "emerald" for what worked, "amber" for what the owner should look at, "crimson" for what failed. */
export interface WorkbenchStatusLine {
  tone: "emerald" | "amber" | "crimson";
  text: string;
}

export interface WorkbenchFile {
  relPath: string;
  /** As it stands on disk, or on the stage. */
  saved: string;
  buffer: string;
  /** The line where the owner wants the cursor, until he has it there. */
  wantedLine: number | null;
  /** The plan for which it waits beside the project; null for the project's own file. */
  planId: string | null;
  /** What the type check found, when it was last put on the stage. */
  errors?: readonly StagedDiagnostic[];
}

export interface WorkbenchState {
  /** The project's folder, "" without one. */
  cwd: string;
  file: WorkbenchFile | null;
  staged: readonly StagedEditEntry[];
  /** Which work runs at the moment, "" for none. */
  busyKey: string;
  status: WorkbenchStatusLine | null;
  /** What the owner wanted to take over, and the sensitive ones that he has to confirm first. */
  paused: { planId: string; relPaths: readonly string[]; waiting: readonly string[] } | null;
}

const state = observable<WorkbenchState>({ cwd: "", file: null, staged: [], busyKey: "", status: null, paused: null });
const change = (part: Partial<WorkbenchState>) => state.update((before) => ({ ...before, ...part }));
const tell = (tone: WorkbenchStatusLine["tone"], text: string) => change({ status: { tone, text } });
const isShown = (cwd: string) => state.getState().cwd === cwd;
/** How something ended that takes its time. In another project, to which the owner may have gone meanwhile, it says nothing. */
const tellIn = (cwd: string): typeof tell => (tone, text) => void (isShown(cwd) && tell(tone, text));

/** What the owner has typed and not saved, by the folder of the project that he has left. */
const leftFiles = new Map<string, WorkbenchFile>();

/** The owner's look into the code of his project. */
export const codeWorkbench = {
  getState: state.getState,
  subscribe: state.subscribe,

  async turnTo(cwd: string): Promise<void> {
    const { cwd: left, file } = state.getState();
    turnChecksTo(cwd);
    if (cwd !== left) {
      if (file && hasUnsavedText()) leftFiles.set(left, file);
      change({ cwd, file: leftFiles.get(cwd) ?? null, staged: [], status: null, paused: null });
      leftFiles.delete(cwd);
    }
    await Promise.all([refreshStaged(), refreshFile()]);
  },

  async openFile(path: string, line?: number): Promise<void> {
    const { cwd, file } = state.getState();
    const relPath = normalizeRepoPath(path.replaceAll("\\", "/").replace(`${cwd.replaceAll("\\", "/")}/`, ""));
    const wantedLine = line ?? 1;
    if (hasUnsavedText() && file?.relPath === relPath && file.planId === null) return change({ file: { ...file, wantedLine } });
    if (hasUnsavedText()) return askToSave();
    const read = await getShellBridge()?.readWorkbenchFile?.({ cwd, relPath }).catch(() => null);
    const meant = read?.ok && !read.exists ? await findMeantFile(cwd, relPath) : undefined;
    if (meant && isShown(cwd)) return codeWorkbench.openFile(meant, line);
    if (!read?.ok || !read.exists) return tellIn(cwd)("crimson", read?.ok ? `There is no file ${relPath} in this project.` : (read?.error ?? "Files open with the studio's program on this computer."));
    show(cwd, { relPath, saved: read.content, buffer: read.content, wantedLine, planId: null });
  },

  edit(buffer: string): void {
    const { file } = state.getState();
    if (file && file.buffer !== buffer) change({ file: { ...file, buffer } });
  },

  noteCursorPlaced(): void {
    const { file } = state.getState();
    if (file) change({ file: { ...file, wantedLine: null } });
  },

  /** Takes back what was typed since the last save. */
  takeBack(): void {
    const { file } = state.getState();
    if (file) change({ file: { ...file, buffer: file.saved } });
  },

  /** Where the file stands by then: a draft may be taken over before its turn. */
  save: (): Promise<void> => during("save", () => (state.getState().file?.planId == null ? saveFile() : saveStagedBuffer())),

  formatOrLint: (tool: string): Promise<void> => during(`fmt_${tool}`, async () => {
    const { cwd, file } = state.getState();
    if (!file || file.planId !== null) return;
    await saveFile();
    if (hasUnsavedText()) return;
    const { relPath } = file;
    const run = await getShellBridge()?.studioFormatOrLint?.({ cwd, relPath, tool });
    if (!run?.ok) return tellIn(cwd)("amber", run?.output || run?.error || `Local ${tool} unavailable in workspace.`);
    await refreshFile();
    tellIn(cwd)("emerald", `${tool === "prettier" ? "Formatted" : "Linted"} ${relPath} via local node_modules/.bin/${tool}.`);
  }),

  /** Begins a file that a plan names, or puts the one that is there on the stage. */
  stageSectionDraft: ({ relPath, sectionHeading, routes }: BlueprintFileRef, plan: { planId: string; title: string }): Promise<void> =>
    during(`stage:${relPath}`, async () => {
      const { cwd } = state.getState();
      const read = await getShellBridge()?.readWorkbenchFile?.({ cwd, relPath });
      // A draft would take the place of what can't be read.
      if (read?.ok === false) return tellIn(cwd)("crimson", read.error);
      const about = [`Staged Draft for ${relPath}`, `Plan: ${plan.title || plan.planId || "Active Blueprint"}`, `Section: ${sectionHeading}`];
      const staged = await stageFileEdit({
        cwd, planId: plan.planId, planTitle: plan.title, relPath, sectionRoute: routes[0], phaseLabel: sectionHeading,
        proposedContent: read?.content || newFileText(relPath, about),
      });
      if (!staged.ok) return tellIn(cwd)("crimson", staged.error || "Failed to stage file draft.");
      if (!isShown(cwd)) return;
      await refreshStaged();
      await codeWorkbench.openStaged(staged.entry);
      tell("emerald", `Staged shadow draft in .daravor/staging/ for ${relPath}`);
    }),

  async openStaged({ planId, relPath }: Pick<StagedEditEntry, "planId" | "relPath">): Promise<void> {
    if (hasUnsavedText()) return askToSave();
    const { cwd } = state.getState();
    const detail = await getStagedEditDetail({ cwd, planId, relPath });
    if (!detail.ok) return tellIn(cwd)("crimson", detail.error);
    show(cwd, { relPath, saved: detail.stagedContent, buffer: detail.stagedContent, wantedLine: 1, planId });
  },

  /** `humanApproved`: the owner has just confirmed the sensitive ones. */
  accept: (planId: string, relPaths: readonly string[], humanApproved = false): Promise<void> => during("accept", async () => {
    const { cwd } = state.getState();
    const result = await acceptStagedEdits({ cwd, planId, relPaths: [...relPaths], approvalMode: "owner", humanApproved });
    if (!isShown(cwd)) return;
    const waiting = result.pausedForHumanGate ?? [];
    change({ paused: waiting.length > 0 ? { planId, relPaths, waiting } : null });
    if (waiting.length > 0) return tell("amber", `Paused at Tier-2 Human Approval Gate (${waiting.length} sensitive file(s)).`);
    if (!result.ok) return tell("crimson", result.error || "Failed to apply staged files.");
    const { file } = state.getState();
    if (file?.planId === planId && relPaths.includes(file.relPath)) change({ file: { ...file, planId: null } });
    await Promise.all([refreshStaged(), refreshFile()]);
    const { appliedFiles, checkpointTag } = result;
    tell("emerald", `Applied ${appliedFiles.length} file(s) atomically to workspace${checkpointTag ? ` (Checkpoint ${checkpointTag})` : ""}.`);
  }),

  /** Gives back what puts them on the stage again; null where nothing was dropped. */
  async reject(planId: string, relPaths: readonly string[]): Promise<(() => Promise<void>) | null> {
    const { cwd } = state.getState();
    let dropped: { entry: StagedEditEntry; stagedContent: string }[] = [];
    await during("reject", async () => {
      const details = await Promise.all(relPaths.map((relPath) => getStagedEditDetail({ cwd, planId, relPath })));
      const { removed } = await rejectStagedEdits({ cwd, planId, relPaths: [...relPaths] });
      const { file } = state.getState();
      const open = isShown(cwd) && file?.planId === planId && removed.includes(file.relPath) ? file : null;
      dropped = details.flatMap((detail) => {
        if (!detail.ok || !removed.includes(detail.entry.relPath)) return [];
        // With what he has typed and not saved.
        return [{ entry: detail.entry, stagedContent: open?.relPath === detail.entry.relPath ? open.buffer : detail.stagedContent }];
      });
      if (open) change({ file: null });
      await refreshStaged();
    });
    // It waits for no other work, and can't be turned away by it: the owner has only this one chance.
    return dropped.length === 0 ? null : async () => {
      for (const { entry, stagedContent } of dropped) {
        const staged = await stageFileEdit({ cwd, planId, relPath: entry.relPath, proposedContent: stagedContent, ...originOf(entry) }).catch(asFailure);
        if (!staged.ok) tellIn(cwd)("crimson", `${entry.relPath} didn't come back: ${staged.error}`);
      }
      await refreshStaged();
    };
  },

  /** As the owner would in a terminal. He goes on writing meanwhile. */
  async runTest({ name, runCommand }: DiscoveredTest): Promise<void> {
    const { cwd, file } = state.getState();
    // Node runs only tests that are written for it: any others would fail, whatever they say.
    const isForNode = /["']node:test["']/.test(file?.buffer ?? "");
    const command = isForNode ? runCommand : runCommand.replace(/^node --test/, "npm run test --");
    // What runs is the file on disk.
    if (hasUnsavedText()) await codeWorkbench.save();
    if (!isShown(cwd) || hasUnsavedText()) return;
    tell("amber", `“${name}” runs…`);
    const run = await getShellBridge()?.coderRunScript?.({ cwd, command }).catch(() => null);
    if (run?.ok && hasOnlySkipped(run.stdout)) tellIn(cwd)("amber", `“${name}” was skipped, so nothing has been tested.`);
    else if (run?.ok) tellIn(cwd)("emerald", `“${name}” passed.`);
    else tellIn(cwd)("crimson", `“${name}” failed: ${run ? reasonIn(`${run.stdout}\n${run.stderr}`) : "it could not be started."}`);
  },

  forgetPaused: (): void => change({ paused: null }),
  forgetStatus: (): void => change({ status: null }),
  refreshFile,
};

// Nothing that he typed is lost without a question.
globalThis.addEventListener?.("beforeunload", (event) => {
  if (hasUnsavedText() || leftFiles.size > 0) event.preventDefault();
});

/** Test runners call that a success too. */
function hasOnlySkipped(output: string): boolean {
  return /^[^\w\n]*pass 0$|^[^\w\n]*Tests:?\s+(?!.*passed).*skipped|^=+ (?!.*passed).*\bskipped\b.* in /m.test(output);
}

/** The line that tells most of why a test failed. */
function reasonIn(output: string): string {
  const lines = output.split("\n").map((line) => line.trim()).filter(Boolean);
  const compared = lines.filter((line) => /^(?:Expected|Received)\b.*:/.test(line)).slice(0, 2).join(", ");
  return (lines.find((line) => /^(?:E\s|error:|\w*Error\b)|not found|Missing script/.test(line)) ?? compared) || (lines.at(-1) ?? "it printed nothing.");
}

function hasUnsavedText(): boolean {
  const { file } = state.getState();
  return file !== null && file.buffer !== file.saved;
}

function askToSave(): void {
  tell("amber", `Save ${state.getState().file?.relPath} first, or take its changes back.`);
}

/** While the file was read, the owner may have typed into the one before, or gone on to another project. */
function show(cwd: string, file: WorkbenchFile): void {
  if (!isShown(cwd)) return;
  if (hasUnsavedText()) askToSave();
  else change({ file, status: null });
}

/** While it was written, he may have gone on to another file, or to another project with one of the same name. */
function noteSaved(cwd: string, { relPath, planId }: WorkbenchFile, saved: Partial<WorkbenchFile>): void {
  const isMeant = (file?: WorkbenchFile | null): file is WorkbenchFile => file?.relPath === relPath && file.planId === planId;
  const { cwd: shown, file } = state.getState();
  const left = leftFiles.get(cwd);
  if (shown === cwd && isMeant(file)) change({ file: { ...file, ...saved } });
  if (!isMeant(left)) return;
  if (left.buffer === saved.saved) leftFiles.delete(cwd);
  else leftFiles.set(cwd, { ...left, ...saved });
}

async function refreshStaged(): Promise<void> {
  const { cwd } = state.getState();
  const staged = await listStagedEdits({ cwd });
  if (staged && isShown(cwd)) change({ staged });
}

/** The project's file as it is now; what the owner has typed into it stays. */
async function refreshFile(): Promise<void> {
  const { cwd, file } = state.getState();
  if (!file || file.planId !== null || hasUnsavedText()) return;
  const read = await getShellBridge()?.readWorkbenchFile?.({ cwd, relPath: file.relPath }).catch(() => null);
  if (read?.ok && read.exists && read.content !== file.saved && state.getState().file === file) change({ file: { ...file, saved: read.content, buffer: read.content } });
}

/** Never over what somebody else has written since the file was opened. */
async function saveFile(): Promise<void> {
  const { cwd, file } = state.getState();
  const shell = getShellBridge();
  if (!file || file.buffer === file.saved) return;
  const { relPath, saved, buffer } = file;
  const read = await shell?.readWorkbenchFile?.({ cwd, relPath });
  if (read?.ok && read.exists && read.content !== saved) {
    return tellIn(cwd)("crimson", `${relPath} has changed on disk since you opened it. Copy your text, and open the file again.`);
  }
  const written = await shell?.projectsWriteFile?.({ projectPath: cwd, relativePath: relPath, content: buffer });
  if (!written?.ok) return tellIn(cwd)("crimson", written?.error ?? `${relPath} was not saved.`);
  noteSaved(cwd, file, { saved: buffer });
  if (!isShown(cwd)) return;
  const leaks = securityShield.ingestFileScan(relPath, buffer);
  if (leaks[0]) tell("amber", `Saved ${relPath}. Line ${leaks[0].line}: ${leaks[0].title}.`);
  else tell("emerald", `Saved ${relPath}.`);
}

async function saveStagedBuffer(): Promise<void> {
  const { cwd, file, staged } = state.getState();
  if (!file?.planId) return;
  const { relPath, planId, buffer } = file;
  const now = await getStagedEditDetail({ cwd, planId, relPath });
  // The agent may have proposed something else meanwhile, or the owner in another window.
  if (now.ok && now.stagedContent !== file.saved) {
    return tellIn(cwd)("crimson", `The draft of ${relPath} has changed since you opened it. Copy your text, and open the draft again.`);
  }
  const entry = staged.find((some) => some.planId === planId && some.relPath === relPath);
  const saved = await stageFileEdit({ cwd, planId, relPath, proposedContent: buffer, ...originOf(entry) });
  if (!saved.ok) return tellIn(cwd)("crimson", saved.error);
  noteSaved(cwd, file, { saved: buffer, errors: saved.diagnostics });
  await refreshStaged();
  tellIn(cwd)("emerald", `Updated shadow-staged buffer & virtual TS overlay (${saved.entry.tsErrorCount} TS errors).`);
}

/** What stays with a proposal that is staged once more. */
function originOf({ baseDiskSha256, planTitle, sectionRoute, phaseLabel }: Partial<StagedEditEntry> = {}) {
  return { baseDiskSha256, planTitle, sectionRoute, phaseLabel };
}

let lastWork = Promise.resolve();

/** One work after the other: what the owner wants meanwhile waits for its turn. A work's key is gone at its end, whatever happens. */
function during(busyKey: string, work: () => Promise<void>): Promise<void> {
  const { cwd } = state.getState();
  lastWork = lastWork.then(async () => {
    // It must not happen in the project to which he has gone since.
    if (!isShown(cwd)) return;
    change({ busyKey });
    try {
      await work();
    } catch (error) {
      tellIn(cwd)("crimson", reasonOf(error));
    } finally {
      change({ busyKey: "" });
    }
  });
  return lastWork;
}
