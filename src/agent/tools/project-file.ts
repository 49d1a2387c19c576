import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideSecrets, secretValuesIn } from "#common/projects/secrets/hidden-secrets.ts";
import { fileName } from "#common/text/file-name.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { isDownload } from "#conversation/limits/task-downloads.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { noteSecrets } from "#conversation/limits/word-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { pathInProject } from "./working-folder.ts";

export const noDesktop = "⚠️ The project's files can only be reached with the studio's program on this computer. Nothing was done.";
export const noProject = '⚠️ No project is open. Open one with "open_project", or make one with "create_coding_project".';

const missingFile = "File not found:";
const mostNamed = 8;

export interface OpenFile {
  projectPath: string;
  path: string;
  /** "" for a new file. */
  text: string;
  /** As the model gets to see it. */
  shownText: string;
  /** As the project names the file that is read through a link, too. */
  realPath: string;
  /** Secrets in it that also stand elsewhere. */
  known: readonly string[];
  /** Each secret in it is hidden from the model, and has to be brought back where it is written. */
  hidesSecrets: boolean;
}

const otherFilesHelp =
  '"read_project_file" shows the words of Word, Excel and PDF files. To change one, use a script, or write a new .html, .md or .csv file and tell the owner so.';

interface Problem {
  problem: string;
}

export async function openFile(
  action: AgentAction,
  { getShellBridge: getShell, task }: Pick<ExtendedToolContext, "getShellBridge" | "task">,
  { usualPath = "", mayBeNew = false } = {},
): Promise<OpenFile | Problem> {
  const shell = getShell();
  if (!shell?.projectReadFile) return { problem: noDesktop };
  const projectPath = task.project?.path;
  if (!projectPath) return { problem: noProject };
  const path = pathInProject(projectPath, actionText(action, "filePath").trim()) || usualPath;
  if (!path) return { problem: `⚠️ ${action.tool} needs the "filePath" of a file in the project.` };
  const text = await shell.projectReadFile(projectPath, path);
  if (text.startsWith(missingFile)) return mayBeNew ? { projectPath, path, text: "", shownText: "", realPath: path, known: [], hidesSecrets: isEnvFile(path) } : { problem: `⚠️ ${text}. "list_project_files" tells what there is.` };
  // Many a bank's list isn't in UTF-8, nor is what spreadsheets save as Unicode text.
  const inCharset = /[\0\uFFFD]/.test(text) && (await shell.readTextFile?.({ filePath: `${projectPath}/${path}` }).catch(() => null))?.text;
  const words = inCharset || text;
  if (words.includes("\0") || (mayBeNew && text.includes("\0"))) return { problem: `⚠️ ${path} is no text file. ${otherFilesHelp}` };
  const names = [path, (await shell.projectRealFileName?.(projectPath, path)) ?? path];
  if (names.some((name) => holdsOnlySecrets(name, words))) return { problem: `⚠️ ${path} holds secrets, which models don't get to see.` };
  const realPath = names.findLast(isEnvFile) ?? names.at(-1) ?? path;
  const known = (await shell.projectKnownSecrets?.(projectPath, path)) ?? [];
  const shownText = hideSecrets(realPath, words, known);
  const hidesSecrets = shownText !== words || isEnvFile(realPath);
  if (hidesSecrets) noteSecrets(task.sessionId, secretValuesIn(realPath, words, known));
  return { projectPath, path, text, shownText, realPath, known, hidesSecrets };
}

/**
 * The step with its file as the project names it, so that every rule judges the one that is meant: models leave out folders and
 * take small letters for large ones. What has no such file fails here, before the owner is asked about it.
 */
export async function aimAtFile(action: AgentAction, task: TaskFacts): Promise<{ action: AgentAction } | Problem> {
  const use = factsOfTool(action.tool)?.files;
  const named = actionText(action, "filePath").trim();
  const { projectReadFile: read, coderListRepoFiles: list } = getShellBridge() ?? {};
  const projectPath = task.project?.path;
  if (!use || !named || !projectPath || !read || isDownload(task.sessionId, named)) return { action };
  const path = pathInProject(projectPath, named);
  const problem = await read(projectPath, path).then((text) => (text.startsWith(missingFile) ? missingFile : ""), reasonOf);
  if (!problem) return { action: { ...action, filePath: path } };

  const name = fileName(path).toLowerCase();
  const found = await list?.({ cwd: projectPath, query: name });
  // "README" is the README.md, unless it is to be made.
  const asNamed = (file: string) => (use === "writes" || name.includes(".") ? file : file.replace(/\.\w+$/, "")).toLowerCase();
  const namesakes = found?.ok ? found.files.filter((file) => file !== path && `/${asNamed(file)}`.endsWith(`/${name}`)) : [];
  const isMissing = problem === missingFile;
  const meant = isMissing && findMeant(path, namesakes, { asNamed, projectPath: use === "writes" ? null : projectPath });
  if (meant) return { action: { ...action, filePath: meant } };
  if (isMissing && (use === "writes" || namesakes.length === 0)) return { action: { ...action, filePath: path } };
  const others = namesakes.length > 0 ? ` The project has ${escapeOutsideText(namesakes.slice(0, mostNamed).join(", "))}.` : "";
  return { problem: `⚠️ ${isMissing ? `${missingFile} ${path}.` : problem} Nothing was done.${others}` };
}

/** Files of that name in deeper folders: one of them may be meant by who makes a new one. */
export async function findDeeperNamesakes({ projectPath, path }: Pick<OpenFile, "projectPath" | "path">): Promise<string[]> {
  const found = await getShellBridge()?.coderListRepoFiles?.({ cwd: projectPath, query: path });
  return found?.ok ? found.files.filter((file) => file.endsWith(`/${path}`)).slice(0, mostNamed) : [];
}

/** The same path in other letters, else the only file that it can be the end of. A new file gets the folder that it names. */
function findMeant(
  path: string,
  namesakes: readonly string[],
  { asNamed, projectPath }: { asNamed: (file: string) => string; projectPath: string | null },
): string | undefined {
  const plain = (text: string) => text.replaceAll("\\", "/").toLowerCase();
  const wanted = plain(path).replace(/^\.\//, "");
  const same = namesakes.find((file) => asNamed(file) === wanted);
  if (same || projectPath === null) return same;
  const ownFolder = `${plain(projectPath).split("/").findLast(Boolean)}/`;
  const end = `/${wanted.startsWith(ownFolder) ? wanted.slice(ownFolder.length) : wanted}`;
  const fitting = namesakes.filter((file) => `/${asNamed(file)}`.endsWith(end));
  return fitting.find((file) => `/${asNamed(file)}` === end) ?? (fitting.length === 1 ? fitting[0] : undefined);
}
