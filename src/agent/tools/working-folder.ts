import type { TaskFacts } from "#conversation/limits/task-facts.ts";

const isAbsolute = (path: string) => /^(?:[\\/]|[a-z]:|~(?:$|[\\/]))/i.test(path);

/** The folder that a model names, seen from that of the task's project; without a name, that folder itself. */
export function workingFolder(named: string, { project }: TaskFacts): string {
  const path = project?.path ?? "";
  const folder = named.trim();
  if (!folder || !path) return folder || path.trim();
  return isAbsolute(folder) ? folder : `${path}/${folder}`;
}

/** A path as the project's files are named, also where a model writes the whole of it. */
export function pathInProject(projectPath: string, path: string): string {
  const plain = (text: string) => text.replaceAll("\\", "/").replace(/\/+$/, "");
  const start = `${plain(projectPath)}/`;
  return plain(path).startsWith(start) ? plain(path).slice(start.length) : path;
}
