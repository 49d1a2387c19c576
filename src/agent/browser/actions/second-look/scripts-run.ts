import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../tool-step.ts";

/** "npm test", "pnpm run build" */
const scriptCall = /\b(?:npm|pnpm|yarn|bun)\s+(?:(?:run|run-script)\s+)?([\w:.-]+)/g;
const fileName = "package.json";

/** What stands behind the names of the project's scripts that a command calls: "test: node --test". */
export async function scriptsRunBy({ action, task }: Pick<ToolStep, "action" | "task">): Promise<string[]> {
  const called = [...actionText(action, "command").matchAll(scriptCall)].map(([, name = ""]) => name);
  const folder = actionText(action, "cwd").trim().replace(/^\.?\/+|\/+$/g, "");
  const read = getShellBridge()?.projectReadFile;
  if (called.length === 0 || !task.project || !read) return [];
  const text = await read(task.project.path, folder ? `${folder}/${fileName}` : fileName).catch(() => "");
  const scripts = scriptsIn(text);
  return called.flatMap((name) => [`pre${name}`, name, `post${name}`]).flatMap((name) => (scripts[name] ? [`${name}: ${scripts[name]}`] : []));
}

function scriptsIn(text: string): Readonly<Record<string, unknown>> {
  try {
    return (JSON.parse(text) as { scripts?: Record<string, unknown> }).scripts ?? {};
  } catch {
    return {};
  }
}
