import { projectHub } from "#projects/hub/project-hub.ts";

const isAbsolute = (path: string) => /^(?:[\\/]|[a-z]:)/i.test(path);

/** The folder that a model names, seen from the active project's; without a name, that folder itself. */
export function workingFolder(named: string): string {
  const { path = "" } = projectHub.getActiveProject() ?? {};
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
