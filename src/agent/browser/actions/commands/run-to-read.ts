import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** Runs what changes nothing, to tell what another command would do. `within`: a folder in the project's. Null where it can't run. */
export async function runToRead(command: string, folder: string, within = "") {
  return (await getShellBridge()?.coderRunScript?.({ command, cwd: [folder, within].filter(Boolean).join("/") }).catch(() => null)) ?? null;
}
