import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../tool-step.ts";

/** "npm test", "pnpm run build" */
const scriptCall = /\b(?:npm|pnpm|yarn|bun)\s+(?:(?:run|run-script)\s+)?([\w:.-]+)/g;
/** "sh pay.sh", "node tools/pay.mjs", "./pay": the first file behind a program, or the program itself. */
const fileCall = /(?:^|[;&|(\n])\s*(?:(?:[\w.-]+\s+)(?:-\S+\s+)*)?((?:\.\/)?[\w./-]+\.(?:bash|bat|cmd|[cm]?[jt]s|lua|php|pl|ps1|py|rb|sh|zsh)|\.\/[\w./-]+)(?![\w./-])/gi;
const fileName = "package.json";

/** What stands behind a command: the project's scripts that it calls by their names ("test: node --test"), and the files that it runs. */
export async function scriptsRunBy({ action, task }: Pick<ToolStep, "action" | "task">): Promise<string[]> {
  const command = actionText(action, "command");
  const namesOf = (calls: RegExp) => [...new Set([...command.matchAll(calls)].map(([, name = ""]) => name))];
  const [called, run] = [namesOf(scriptCall), namesOf(fileCall)];
  const folder = actionText(action, "cwd").trim().replace(/^\.?\/+|\/+$/g, "");
  const read = getShellBridge()?.projectReadFile;
  const { project } = task;
  if (called.length + run.length === 0 || !project || !read) return [];
  const readFile = async (path: string) => {
    const text = await read(project.path, folder ? `${folder}/${path}` : path).catch(() => "");
    return text.startsWith("File not found:") || text.includes("\0") ? "" : text;
  };
  const scripts = called.length > 0 ? scriptsIn(await readFile(fileName)) : {};
  const named = called.flatMap((name) => [`pre${name}`, name, `post${name}`]).flatMap((name) => (scripts[name] ? [`${name}: ${scripts[name]}`] : []));
  const files = await Promise.all(run.map(async (path) => ({ path, text: await readFile(path.replace(/^\.\//, "")) })));
  return [...named, ...files.flatMap(({ path, text }) => (text ? [`${path}: ${text}`] : []))];
}

function scriptsIn(text: string): Readonly<Record<string, unknown>> {
  try {
    return (JSON.parse(text) as { scripts?: Record<string, unknown> }).scripts ?? {};
  } catch {
    return {};
  }
}
