import { asOutsideOutput } from "#agent/tools/outside-output.ts";
import { planFileNames } from "#common/projects/new-project-record.ts";
import { isOwnReport } from "#common/projects/own-reports.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** The studio has named them itself. The last is its copy of the truth plan. */
const plans = new Set<string>([...planFileNames, "PROJECT_TRUTH.md"]);
const mostNames = 40;
const mostAtTop = 12;
const mostFiles = 5000;

const filesOfProject = chatFact("");

/** Looks what the task's project consists of, for its first request: the model would ask for that first. */
export async function readProjectFiles(task: TaskFacts): Promise<void> {
  filesOfProject.set(task.sessionId, await describeFiles(task).catch(() => ""));
}

export function projectFilesBlock(sessionId: string): string {
  return filesOfProject.get(sessionId);
}

async function describeFiles(task: TaskFacts): Promise<string> {
  const { coderListRepoFiles: list, projectReadFile: read } = getShellBridge() ?? {};
  const cwd = task.project?.path;
  const found = cwd ? await list?.({ cwd, limit: mostFiles }) : undefined;
  if (!cwd || !found?.ok) return "";
  const files = found.files.filter((file) => !isOwnReport(file));
  const others = files.filter((file) => !plans.has(file));
  // Every new project has its plans, and nothing to look for.
  if (others.length === 0) return "";
  const packageText = (files.includes("package.json") && (await read?.(cwd, "package.json"))) || "";
  const scripts = scriptsIn(packageText);
  const names = files.length > mostNames ? foldersOf(files) : files;
  const text = [names.slice(0, mostNames).join(", "), scripts.length > 0 && `npm run: ${scripts.join(", ")}`].filter(Boolean).join("\n");
  return `[🗃️ FILES OF THE PROJECT (${found.totalFiles})]: ${asOutsideOutput(text, "names of files", task, false, [...others, packageText].join("\n"))}`;
}

/** The folders with the most files, and some of the files beside them. */
function foldersOf(files: readonly string[]): string[] {
  const counts = new Map<string, number>();
  for (const file of files) {
    const folder = file.split("/").slice(0, -1).slice(0, 2).join("/");
    if (folder) counts.set(folder, (counts.get(folder) ?? 0) + 1);
  }
  const folders = [...counts].toSorted(([, one], [, other]) => other - one).map(([folder, count]) => `${folder}/ (${count})`);
  return [...files.filter((file) => !file.includes("/")).slice(0, mostAtTop), ...folders];
}

function scriptsIn(packageText: string): string[] {
  try {
    const { scripts = {} } = JSON.parse(packageText) as { scripts?: object };
    return Object.keys(scripts).slice(0, mostNames);
  } catch {
    return [];
  }
}
