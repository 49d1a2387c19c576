/*
 * Carries out the agent's tools for a project's files: listing, reading, searching, changing,
 * auditing the Git changes, and handing a milestone to a local coder. The lookups and writes go
 * through functions of the shell bridge that may be absent, so a handler checks for them and
 * answers with a plain sentence instead. What comes from the project's files is wrapped by
 * `asOutsideOutput` before the model gets it. Reads and writes also leave notes on the task (known
 * lines, seen files, changes), and a write leaves them after it has succeeded. The `codeTools`
 * table at the end ties the tools' names to the handlers.
 */
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { documentEnding } from "#common/projects/secrets/secrets-in-document.ts";
import { unfinishedLines } from "#common/projects/unfinished-lines.ts";
import type { codeToolFacts } from "#common/tools/code-tools.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { plainly } from "#common/text/plainly.ts";
import { planFileNames } from "#common/projects/new-project-record.ts";
import { checkCleanRoomPathWall } from "#conversation/limits/xray-mode.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { readDocument } from "#platform/documents/read-document.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { isDocumentAlone } from "../browser/actions/document-alone.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { programAtWork } from "../ide-bridge/bridge-programs.ts";
import { fileChanges, type PlanChange } from "./file-changes.ts";
import { fileHeading, linesHeading } from "./file-headings.ts";
import { noteKnownLines, noteSeenFile } from "./known-lines.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { noDesktop, noProject, openFile } from "./project-file.ts";
import { manageQaDevServer } from "./qa-dev-server-tool.ts";
import { readDownload } from "./read-download.ts";
import { runLocalScript } from "./run-local-script.ts";
import { saveDocument } from "./save-document.ts";
import { noteFileEdit } from "./script-lessons.ts";
import { noteChange } from "./unproven-changes.ts";
import { pathInProject, workingFolder } from "./working-folder.ts";

/**
 * Both the limit sent with the request and the sign that the list may go on: exactly 200 files
 * back means that there may be more.
 */
const mostListed = 200;
const mostLines = 400;

const listProjectFiles: ExtendedTool = async (action, { getShellBridge, logActivity, task }) => {
  const list = getShellBridge()?.coderListRepoFiles;
  if (!list) return noDesktop;
  const cwd = workingFolder(actionText(action, "cwd"), task);
  if (!cwd) return noProject;
  // The leading "./" has to go, since the text is compared with paths as a part of them.
  const wanted = pathInProject(cwd, actionText(action, "query").trim()).replace(/^\.\//, "");
  // A pattern such as "src/*.ts" names its files by what stands between the stars.
  const [query = "", ...more] = wanted.split(/\*+\/?|^\.?\/?$/).filter(Boolean).toSorted((one, other) => other.length - one.length);
  const found = await list({ cwd, query, limit: mostListed });
  if (!found.ok) return `❌ The files could not be listed: ${found.error}`;
  logActivity(action.tool, `Listed project files${wanted && ` with "${wanted}"`}`);
  const { totalFiles } = found;
  // The remaining parts may stand anywhere in the path and in any order, so this is looser than a
  // real glob: ".ts" also lets "src/a.tsx" through.
  const files = found.files.filter((file) => more.every((part) => plainly(file).includes(plainly(part))));
  const heading = `=== FILES IN ${found.cwd} (${files.length} of ${totalFiles}${wanted && `, with "${wanted}" in their path`}) ===`;
  // Measured before the filter above, because the limit applied to the desktop program's answer.
  // Even a short filtered list may therefore be incomplete.
  const rest = found.files.length === mostListed ? `\nThere may be more: name a part of the path as "query".` : "";
  return `${heading}\n${asOutsideOutput(files.join("\n"), "names of files", task)}${rest}`;
};

/**
 * Tries three sources in turn: a download, then a PDF or office file, then a text file of the
 * project. The first two answer with something empty when the request isn't theirs, and the next
 * one takes over.
 */
const readProjectFile: ExtendedTool = async (action, context) => {
  // Comes before the check for the desktop program, so a download can be answered without the
  // project file reader.
  const download = await readDownload(actionText(action, "filePath", "path", "file", "targetPath", "target").trim(), context);
  if (download) return download;
  const { getShellBridge, logActivity, task } = context;
  if (!getShellBridge()?.projectReadFile) return { outcome: "failed", text: "Project file reader unavailable." };
  const document = await readProjectDocument(action, context);
  if (document) return document;
  // When the project names no master plan, or there is no project, the usual path is README.md.
  const file = await openFile(action, context, { usualPath: task.project?.masterPlanFile || "README.md" });
  if ("problem" in file) return file.problem;
  const { projectPath, path, shownText } = file;
  logActivity(action.tool, `Read project file: ${path}`);
  noteSeenFile(task, file, shownText);
  return `${fileHeading(path, projectPath)}\n${asOutsideOutput(cutToShow(shownText), path, task, false, shownText)}`;
};

/** The words of a PDF or an office file; null for any other, and without words. */
async function readProjectDocument(action: AgentAction, { getShellBridge, logActivity, task }: ExtendedToolContext): Promise<string | null> {
  const projectPath = task.project?.path;
  const path = pathInProject(projectPath ?? "", actionText(action, "filePath").trim());
  // Leaves early for ordinary files, so that `readProjectFile` goes on to `openFile` with them.
  if (!projectPath || !documentEnding.test(path)) return null;
  // It rejects for every way out of the project.
  const name = await getShellBridge()?.projectRealFileName?.(projectPath, path).catch(() => "");
  // Reads by the name that the bridge gave back, not by the path asked for. A rejected path became
  // "" above and a missing bridge function gives undefined; both skip the reading and end in null.
  const text = name && (await readDocument(`${projectPath}/${name}`));
  if (!text) return null;
  logActivity(action.tool, `Read project file: ${path}`);
  return `${fileHeading(path, projectPath)}\n${asOutsideOutput(text, path, task)}`;
}

/** A file that is too long to be shown whole, with the lines named that are missing. */
function cutToShow(text: string): string {
  // Characters, not lines: the first 22,000 and the last 15,000 stay.
  const [head, tail] = [22_000, 15_000];
  const countLines = (part: string) => part.split("\n").length;
  const note = () => `\n\n... [lines ${countLines(text.slice(0, head))} to ${countLines(text.slice(0, -tail))} of ${countLines(text)} left out: "search_codebase" finds a word in them, "read_code_range" shows them] ...\n\n`;
  return middleCut(text, { head, tail, note });
}

const readCodeRange: ExtendedTool = async (action, context) => {
  const file = await openFile(action, context);
  if ("problem" in file) return file.problem;
  // Takes the carriage return off as well, so Windows files give the same lines as others.
  const lines = file.shownText.split(/\r?\n/);
  // Lines count from 1. A missing or unreadable number becomes 1, as does 0 or a negative one, and
  // 12.6 is rounded to 13.
  const start = Math.max(1, Math.round(Number(action.startLine)) || 1);
  const end = Math.min(lines.length, Math.round(Number(action.endLine)) || Infinity, start + mostLines - 1);
  if (start > lines.length) return `⚠️ ${file.path} has only ${lines.length} lines.`;
  context.logActivity(action.tool, `Read ${file.path}, lines ${start} to ${end}`);
  // `slice` counts from 0 and leaves its end out, so only the start needs the 1 taken off.
  const read = lines.slice(start - 1, end);
  const numbered = read.map((line, index) => `${start + index}: ${line}`);
  // The model sees numbered lines, but the plain ones go along as the last argument, because the
  // numbers aren't part of the file.
  const shown = asOutsideOutput(numbered.join("\n"), file.path, context.task, false, read.join("\n"));
  // Also without the numbers, and just the range read. `noteSeenFile` below gets the text of the
  // whole file.
  noteKnownLines(context.task, read.join("\n"));
  noteSeenFile(context.task, file, file.shownText);
  return `${linesHeading(file.path, start, end, lines.length)}\n${shown}`;
};

/**
 * Turns a plan into a tool. The plan works out the new content and the words to tell, or gives a
 * problem that ends the call; writing and the notes afterwards are the same for each plan. The
 * notes must stay behind the write, or a refused change would count as made.
 */
const changeFile = (plan: PlanChange): ExtendedTool => async (action, context) => {
  const { logActivity, signal, task } = context;
  const change = await plan(action, context);
  if ("problem" in change) return change.problem;
  const { file, content, own, told, logged } = change;
  // The last point at which a stopped task leaves the file as it was: the write below isn't given
  // the signal.
  signal.throwIfAborted();
  const problem = await writeFile(file, content, context);
  if (problem) return problem;
  noteKnownLines(task, `${file.path}\n${own}`);
  // Secrets are hidden first, so the note holds the text as a reader is shown it, not as it was
  // written.
  noteSeenFile(task, file, hideSecrets(file.realPath, content, file.known));
  noteFileEdit(task, file, content);
  noteChange(task, file);
  logActivity(action.tool, logged);
  return told;
};

const writeWholeFile = changeFile(fileChanges.write_code_file);

/** Gives what went wrong, "" when nothing did. */
async function writeFile(
  { projectPath, path }: { projectPath: string; path: string },
  content: string,
  { agent, getShellBridge, task: { project } }: ExtendedToolContext,
): Promise<string> {
  // The whole path has to equal one of the plan names; an ending that matches isn't enough.
  const isPlan = planFileNames.some((name) => name === path);
  // The task's project counts if the hub knows its id under the very folder that is written to.
  // For another folder, neither the check for other writers nor the hub's own saving applies.
  const isOfProject = project && projectHub.findProject(project.id)?.path === projectPath;
  const otherWriter = !isPlan && isOfProject && findOtherWriter(agent, project.id);
  if (otherWriter) return `⚠️ ${path} was not changed: ${otherWriter}`;
  if (isPlan && isOfProject) {
    // The hub knows the plans' texts, and whether a coding program writes them at the moment.
    const { ok, message } = await projectHub.savePlanOrFile(project.id, path, content);
    return ok ? "" : `❌ ${message}`;
  }
  // Everything else goes straight to the desktop program. Without it `written` is undefined, which
  // counts as a failure and gets the fallback reason.
  const written = await getShellBridge()?.projectsWriteFile?.({ projectPath, relativePath: path, content });
  return written?.ok ? "" : `❌ ${path} was not changed: ${written?.error ?? "the desktop program can't write files"}`;
}

/** Says who else writes in the project at the moment, "" for nobody. What it finds changed would be taken for its own work. */
function findOtherWriter(agent: ExtendedToolContext["agent"], projectId: string): string {
  // The program is looked up only while the hub says that writing is blocked. A block without a
  // program that is there doesn't hold the agent up.
  const program = projectHub.isVyraWriteBlockedByTurnBaton(projectId) ? programAtWork(agent) : null;
  if (!program?.isThere) return "";
  return `${program.name} is at work on the project's files, and reports when it is done. If the owner wants it otherwise, he can take the work back in the tab "Coding".`;
}

const auditGitDiff: ExtendedTool = async (action, { getShellBridge, logActivity, task }) => {
  const audit = getShellBridge()?.coderAuditGitDiff;
  if (!audit) return noDesktop;
  const cwd = workingFolder(actionText(action, "cwd"), task);
  if (!cwd) return noProject;
  const changes = await audit({ cwd });
  if (!changes.ok) return `❌ The changes could not be read: ${changes.error}`;
  const { filesTouched, diffPreview, passed, violationCount } = changes;
  // These lines are found in the preview here, while `passed` and `violationCount` come from the
  // audit itself. At most 40 are listed, so the list can be shorter than the number above it.
  const stubs = unfinishedLines(diffPreview);
  logActivity(action.tool, `Looked through the changes of ${filesTouched.length} files: ${violationCount} unfinished lines`);
  if (filesTouched.length === 0) return "✅ Nothing has changed since the last commit.";
  return [
    `=== CHANGES SINCE THE LAST COMMIT (${filesTouched.length} files) ===`,
    asOutsideOutput(filesTouched.join("\n"), "names of files", task),
    !passed
      ? `⚠️ ${violationCount} added lines look unfinished:\n${asOutsideOutput(stubs.slice(0, 40).join("\n"), "changed lines", task)}`
      : "No added line is marked as unfinished.",
    asOutsideOutput(diffPreview, "changes of the project", task),
  ].join("\n\n");
};

const searchCodebase: ExtendedTool = async (action, { getShellBridge, logActivity, task }) => {
  const search = getShellBridge()?.coderSearchCode;
  if (!search) return noDesktop;
  const cwd = workingFolder(actionText(action, "cwd"), task);
  if (!cwd) return noProject;
  const query = actionText(action, "query");
  // The folder is fixed here, so the steps of the search can vary the query and its kind but not
  // the place.
  const found = await searchInSteps(query, (how) => search({ cwd, ...how }));
  if (!found.ok) return `❌ The files could not be searched: ${found.error}`;
  logActivity(action.tool, `Searched the project's files for "${query}"`);
  const { isCut, isByWords } = found;
  // What may not be read may not be found either.
  const matches = found.matches.filter(({ filePath }) => checkCleanRoomPathWall(filePath).decision === "allow");
  const none = `No line of the project's files holds "${query}".`;
  if (matches.length === 0) return none;
  const lines = matches.map(({ filePath, line, text }) => `${filePath}:${line}: ${text}`).join("\n");
  // Paths and texts without the line numbers, which `lines` adds for the model and no file
  // contains.
  const written = matches.map(({ filePath, text }) => `${filePath}\n${text}`).join("\n");
  // A search by words first says that the full text wasn't found, so that looser matches aren't
  // taken for it.
  const heading = `${isByWords ? `${none}\n=== LINES WITH ONE OF ITS WORDS` : `=== LINES WITH "${query}"`} (${matches.length}${isCut ? ", and more: search for more of the line" : ""}) ===`;
  return `${heading}\n${asOutsideOutput(lines, "lines of the project's files", task, false, written)}`;
};

type Search = NonNullable<ShellBridge["coderSearchCode"]>;

/** As a text first, then as the pattern that it may be, then word by word. */
async function searchInSteps(query: string, search: (how: Omit<Parameters<Search>[0], "cwd">) => ReturnType<Search>): Promise<Awaited<ReturnType<Search>> & { isByWords?: boolean }> {
  const asText = await search({ query });
  // A failed search ends here, with its error. Later steps are for a search that worked and found
  // nothing.
  if (!asText.ok || asText.matches.length > 0) return asText;
  // Tried only with a character that hints at a pattern; a dot alone, as in "user.name", doesn't
  // count. If the pattern is refused, the search moves on to the words.
  const asPattern = /[|*+?^$\\[(]/.test(query) && (await search({ query, isPattern: true }));
  if (asPattern && asPattern.ok && asPattern.matches.length > 0) return asPattern;
  // Words of four or more letters, digits or underscores: "const userName = load()" gives
  // "const|userName|load". A single word isn't searched again.
  const words = query.match(/[\p{L}\d_]{4,}/gu) ?? [];
  const byWords = words.length > 1 && (await search({ query: words.join("|"), isPattern: true }));
  // Falls back to the empty first answer, so an error in a later attempt isn't reported as the
  // outcome.
  return byWords && byWords.ok ? { ...byWords, isByWords: true } : asText;
}

/**
 * Hands one file's milestone to the local coder, after the same check for another writer that
 * `writeFile` makes. Its failures are told in two ways, because the next step depends on whether a
 * model has worked on the file.
 */
const runCoderMilestone: ExtendedTool = async (action, { agent, logActivity, signal, task }) => {
  const { path: project = "", id = "" } = task.project ?? {};
  if (!project) return noProject;
  const otherWriter = findOtherWriter(agent, id);
  if (otherWriter) return `⚠️ Nothing was done: ${otherWriter}`;
  // Loaded on the first milestone rather than with the table of tools.
  const [{ runLocalSurgicalCoderTask }, { findLineMeant }] = await Promise.all([import("#projects/coder/surgical-coder.ts"), import("#projects/coder/find-line-meant.ts")]);
  const [milestoneTitle, targetFilePath] = [actionText(action, "milestoneTitle"), actionText(action, "filePath")];
  // Anything but a list is dropped, and a general criterion stands in below when none is left.
  const criteria = Array.isArray(action.acceptanceCriteria) ? action.acceptanceCriteria.map(String) : [];
  const { ok, summary, verifierOutput, executedBy } = await runLocalSurgicalCoderTask({
    taskId: `chat_${Date.now()}`,
    cwd: project,
    milestoneTitle,
    targetFilePath,
    // A small model sees only a part of a longer file.
    preferredCenterLine: await findLineMeant(targetFilePath, [milestoneTitle, ...criteria].join("\n"), project),
    acceptanceCriteria: criteria.length > 0 ? criteria : ["It does what the milestone says, and nothing else changes."],
  }, signal);
  logActivity(action.tool, summary, { status: ok ? "completed" : "failed" });
  if (ok) return [summary, verifierOutput && asOutsideOutput(verifierOutput, "output of the project's checks", task)].filter(Boolean).join("\n");
  // Without a local model nothing was attempted, so the advice is to edit directly. The other
  // failure warns that an attempt may be left in the file.
  if (executedBy !== "local_ollama") {
    return { outcome: "failed", text: `${summary}\nNo model runs on the owner's computer, so nothing was changed. Make the change yourself with "apply_surgical_edit".` };
  }
  return { outcome: "failed", text: `${summary}\nThe file may hold its last attempt. Mend it with "apply_surgical_edit", or take back all that this request has changed with "git_rollback_checkpoint".` };
};

export const codeTools: HandlersOf<typeof codeToolFacts> = {
  list_project_files: listProjectFiles,
  read_project_file: readProjectFile,
  read_code_range: readCodeRange,
  // Chosen anew for each call, by the action and by whether the task has a project: a document on
  // its own is saved, anything else goes through the write with its checks and notes.
  write_code_file: (action, context) => (isDocumentAlone(action, context.task.project !== null) ? saveDocument : writeWholeFile)(action, context),
  apply_surgical_edit: changeFile(fileChanges.apply_surgical_edit),
  audit_git_diff_for_stubs: auditGitDiff,
  run_local_script: runLocalScript,
  run_command: runLocalScript,
  manage_qa_dev_server: manageQaDevServer,
  search_codebase: searchCodebase,
  run_vyra_coder_milestone: runCoderMilestone,
};
