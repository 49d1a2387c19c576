import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets, lostEnvSecrets, restoreEnvSecrets } from "#common/projects/env-secrets.ts";
import type { codeToolFacts } from "#common/tools/code-tools.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { manageQaDevServer } from "./qa-dev-server-tool.ts";
import { readDownload } from "./read-download.ts";
import { runLocalScript } from "./run-local-script.ts";
import { pathInProject, workingFolder } from "./working-folder.ts";

const mostListed = 200;
const mostLines = 400;
const missingFile = "File not found:";
const noDesktop = "⚠️ The project's files can only be reached in Vyra Bot Desktop. Nothing was done.";
const noProject = '⚠️ No project is open. Open one with "open_project", or make one with "create_coding_project".';

const listProjectFiles: ExtendedTool = async (action, { getShellBridge, logActivity, task }) => {
  const list = getShellBridge()?.coderListRepoFiles;
  if (!list) return noDesktop;
  const cwd = workingFolder(actionText(action, "cwd"), task);
  if (!cwd) return noProject;
  const query = actionText(action, "query", "text", "target").trim();
  const found = await list({ cwd, query, limit: mostListed });
  if (!found.ok) return `❌ The files could not be listed: ${found.error}`;
  logActivity(action.tool, `Listed project files${query && ` with "${query}"`}`);
  const { files, totalFiles } = found;
  const heading = `=== FILES IN ${found.cwd} (${files.length} of ${totalFiles}${query && `, with "${query}" in their path`}) ===`;
  const rest = files.length === mostListed ? `\nThere may be more: name a part of the path as "query".` : "";
  return `${heading}\n${asOutsideOutput(files.join("\n"), "names of files", task)}${rest}`;
};

const readProjectFile: ExtendedTool = async (action, context) => {
  const download = await readDownload(actionText(action, "filePath", "path", "file", "targetPath", "target").trim(), context);
  if (download) return download;
  const { getShellBridge, logActivity, task } = context;
  if (!getShellBridge()?.projectReadFile) return { outcome: "failed", text: "Project file reader unavailable." };
  const file = await openFile(action, context, task.project?.masterPlanFile || "README.md");
  if ("problem" in file) return file.problem;
  const { projectPath, path, shownText } = file;
  logActivity(action.tool, `Read project file: ${path}`);
  return `=== FILE: ${path} (${projectPath}) ===\n${asOutsideOutput(shownText, path, task)}`;
};

const readCodeRange: ExtendedTool = async (action, context) => {
  const file = await openFile(action, context);
  if ("problem" in file) return file.problem;
  const lines = file.shownText.split(/\r?\n/);
  const start = Math.max(1, Math.round(Number(action.startLine)) || 1);
  const end = Math.min(lines.length, Math.round(Number(action.endLine)) || Infinity, start + mostLines - 1);
  if (start > lines.length) return `⚠️ ${file.path} has only ${lines.length} lines.`;
  context.logActivity(action.tool, `Read ${file.path}, lines ${start} to ${end}`);
  const numbered = lines.slice(start - 1, end).map((line, index) => `${start + index}: ${line}`);
  return `=== ${file.path}, LINES ${start} TO ${end} OF ${lines.length} ===\n${asOutsideOutput(numbered.join("\n"), file.path, context.task)}`;
};

const writeCodeFile: ExtendedTool = async (action, { getShellBridge, logActivity, signal, task }) => {
  const shell = getShellBridge();
  if (!shell?.projectsWriteFile || !shell.projectReadFile) return noDesktop;
  const projectPath = task.project?.path;
  if (!projectPath) return noProject;
  const path = pathIn(action, projectPath);
  const written = [action.content, action.text].find((text) => typeof text === "string");
  if (!path || written === undefined) return '⚠️ write_code_file needs a "filePath" and the whole "content" of the file.';
  let content: string | null = written;
  if (isEnvFile(path)) {
    const old = await shell.projectReadFile(projectPath, path);
    content = restoreEnvSecrets(written, old);
    if (content === null) return unknownSecret(path);
    const lost = lostEnvSecrets(content, old);
    if (lost.length > 0) {
      return `⚠️ ${path} was not written: it would lose the owner's ${lost.join(", ")}. Read it, and write their lines as they stand there; or change single lines with "apply_surgical_edit".`;
    }
  }
  signal.throwIfAborted();
  const reply = await shell.projectsWriteFile({ projectPath, relativePath: path, content });
  if (!reply.ok) return `❌ ${path} was not written: ${reply.error}`;
  logActivity(action.tool, `Wrote ${path}`);
  return `✅ Wrote ${path} (${content.trimEnd().split("\n").length} lines).`;
};

/** Puts one text in the place of another, which must stand in the file exactly once. */
const applySurgicalEdit: ExtendedTool = async (action, context) => {
  const { getShellBridge, logActivity, signal } = context;
  const file = await openFile(action, context);
  if ("problem" in file) return file.problem;
  const { searchBlock, replaceBlock } = action;
  if (typeof searchBlock !== "string" || !searchBlock || typeof replaceBlock !== "string") {
    return '⚠️ apply_surgical_edit needs a "searchBlock", copied from the file, and the "replaceBlock" that takes its place.';
  }
  if (file.text.includes("\uFFFD")) {
    return `⚠️ ${file.path} is not in UTF-8, and an edit would damage other letters, so nothing was changed. Edit it with a script that knows its encoding.`;
  }
  // Models write plain line ends, also for files from Windows.
  const lineEnd = file.text.includes("\r\n") ? "\r\n" : "\n";
  const asInFile = (block: string) => block.replace(/\r?\n/g, lineEnd);
  const parts = file.shownText.split(asInFile(searchBlock));
  if (parts.length !== 2) {
    const found = parts.length === 1 ? "doesn't stand" : `stands ${parts.length - 1} times`;
    return `⚠️ The "searchBlock" ${found} in ${file.path}, so nothing was changed. Read the lines again and copy them exactly, with enough of them to be the only ones.`;
  }
  const edited = parts.join(asInFile(replaceBlock));
  const content = isEnvFile(file.path) ? restoreEnvSecrets(edited, file.text) : edited;
  if (content === null) return unknownSecret(file.path);
  signal.throwIfAborted();
  const written = await getShellBridge()?.projectsWriteFile?.({ projectPath: file.projectPath, relativePath: file.path, content });
  if (!written?.ok) return `❌ ${file.path} was not changed: ${written?.error ?? "the desktop program can't write files"}`;
  logActivity(action.tool, `Edited ${file.path}`);
  return `✅ Edited ${file.path}, from line ${(parts[0] ?? "").split("\n").length} on.`;
};

const stub = /\b(?:todo|fixme|stub(?:bed)?|placeholder|not (?:yet )?implemented|unimplemented|lorem ipsum|coming soon)\b/i;

const auditGitDiff: ExtendedTool = async (action, { getShellBridge, logActivity, task }) => {
  const audit = getShellBridge()?.coderAuditGitDiff;
  if (!audit) return noDesktop;
  const cwd = workingFolder(actionText(action, "cwd"), task);
  if (!cwd) return noProject;
  const changes = await audit({ cwd });
  if (!changes.ok) return `❌ The changes could not be read: ${changes.error}`;
  const { filesTouched, diffPreview } = changes;
  const stubs = diffPreview.split("\n").filter((line) => /^\+(?!\+\+ )/.test(line) && stub.test(line));
  logActivity(action.tool, `Looked through the changes of ${filesTouched.length} files: ${stubs.length} unfinished lines`);
  if (filesTouched.length === 0) return "✅ Nothing has changed since the last commit.";
  return [
    `=== CHANGES SINCE THE LAST COMMIT (${filesTouched.length} files) ===`,
    asOutsideOutput(filesTouched.join("\n"), "names of files", task),
    stubs.length > 0
      ? `⚠️ ${stubs.length} added lines look unfinished:\n${asOutsideOutput(stubs.slice(0, 40).join("\n"), "changed lines", task)}`
      : "No added line is marked as unfinished.",
    asOutsideOutput(diffPreview, "changes of the project", task),
  ].join("\n\n");
};

interface OpenFile {
  projectPath: string;
  path: string;
  text: string;
  /** As the model gets to see it. */
  shownText: string;
}

async function openFile(action: AgentAction, { getShellBridge, task }: ExtendedToolContext, usualPath = ""): Promise<OpenFile | { problem: string }> {
  const shell = getShellBridge();
  if (!shell?.projectReadFile) return { problem: noDesktop };
  const projectPath = task.project?.path;
  if (!projectPath) return { problem: noProject };
  const path = pathIn(action, projectPath) || usualPath;
  if (!path) return { problem: `⚠️ ${action.tool} needs the "filePath" of a file in the project.` };
  const text = await shell.projectReadFile(projectPath, path);
  if (text.startsWith(missingFile)) return { problem: `⚠️ ${text}` };
  if (text.includes("\0")) return { problem: `⚠️ ${path} is no text file.` };
  if (holdsOnlySecrets(path, text)) return { problem: `⚠️ ${path} holds secrets, which models don't get to see.` };
  return { projectPath, path, text, shownText: isEnvFile(path) ? hideEnvSecrets(text) : text };
}

function unknownSecret(path: string): string {
  return `⚠️ ${path} was not changed: "•••" stands only for a secret that the file already has under the same name. To bring in another one, use "inject_vault_secret_to_env".`;
}

function pathIn(action: AgentAction, projectPath: string): string {
  return pathInProject(projectPath, actionText(action, "filePath", "path", "file", "targetPath", "target").trim());
}

export const codeTools: HandlersOf<typeof codeToolFacts> = {
  list_project_files: listProjectFiles,
  read_project_file: readProjectFile,
  read_code_range: readCodeRange,
  write_code_file: writeCodeFile,
  apply_surgical_edit: applySurgicalEdit,
  audit_git_diff_for_stubs: auditGitDiff,
  run_local_script: runLocalScript,
  run_command: runLocalScript,
  manage_qa_dev_server: manageQaDevServer,
};
