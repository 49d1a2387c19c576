import { spawn } from "node:child_process";
import { findProgram } from "../../programs/find-program.ts";

/** The commands by the platform that they open. */
const editors: readonly (readonly [string, string])[] = [["cursor", "cursor"], ["windsurf", "windsurf"], ["vscode", "code"]];

/** Opens the folder in an editor that is installed, of the owner's own ones first. False where there is none. */
export async function openInEditor(folder: string, ownPlatforms: readonly string[]): Promise<boolean> {
  const wanted = editors.toSorted(([one], [other]) => Number(ownPlatforms.includes(other)) - Number(ownPlatforms.includes(one)));
  const program = wanted.map(([, command]) => findProgram([command], [])).find((path) => path !== null);
  if (!program) return false;
  // It outlives the studio.
  const editor = spawn(program, [folder], { cwd: folder, detached: true, stdio: "ignore" });
  editor.unref();
  return new Promise((resolve) => editor.once("spawn", () => resolve(true)).once("error", () => resolve(false)));
}
