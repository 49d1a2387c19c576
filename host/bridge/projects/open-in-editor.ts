import { spawn } from "node:child_process";
import { findProgram } from "../../programs/find-program.ts";

/** The commands by the platform that they open. */
const editors: readonly (readonly [string, string])[] = [["cursor", "cursor"], ["windsurf", "windsurf"], ["vscode", "code"]];

/** Opens the folder in an editor that is installed: in one of the owner's own, or else in any other, if that may be. False where there is none. */
export async function openInEditor(folder: string, ownPlatforms: readonly string[], isOwnOnly = false): Promise<boolean> {
  const own = editors.filter(([platform]) => ownPlatforms.includes(platform));
  const wanted = isOwnOnly ? own : [...own, ...editors];
  const program = wanted.map(([, command]) => findProgram([command], [])).find((path) => path !== null);
  if (!program) return false;
  // It outlives the studio.
  const editor = spawn(program, [folder], { cwd: folder, detached: true, stdio: "ignore" });
  editor.unref();
  return new Promise((resolve) => editor.once("spawn", () => resolve(true)).once("error", () => resolve(false)));
}
