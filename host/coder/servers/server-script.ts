import { existsSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { serverScripts } from "#common/projects/server-scripts.ts";
import { readIfPossible } from "../../projects/project-files.ts";

const packageSchema = z.object({ scripts: z.record(z.string(), z.string()).catch({}) });

/** The project has no server, so nothing of it is a page. */
export class NothingToServe extends Error {}

/** What starts it, and what that runs. Null for plain pages: nothing has to be built or installed to look at them. Throws, in words for the model, when the folder has no such script. */
export function findScript(folder: string, wanted: string | undefined): { line: string; command: string } | null {
  const commands = scriptsIn(folder);
  const scripts = Object.keys(commands ?? {});
  const script = wanted ? scripts.find((name) => name === wanted) : serverScripts.find((name) => scripts.includes(name));
  // On Windows the name goes through a command line.
  if (script && /^\w[\w:.-]*$/.test(script)) return { line: `npm run ${script}`, command: commands?.[script] ?? "" };
  if (!wanted && existsSync(join(folder, "index.html"))) return null;
  if (!commands) throw new NothingToServe("The folder has no readable package.json, so there is no server to start. Plain pages need none, but an index.html");
  const Reason = wanted ? Error : NothingToServe;
  throw new Reason(`package.json has no ${wanted ? `script "${wanted}"` : "script that starts a server"}. It has: ${scripts.join(", ") || "none"}`);
}

function scriptsIn(folder: string): Record<string, string> | null {
  try {
    return packageSchema.parse(JSON.parse(readIfPossible(folder, "package.json"))).scripts;
  } catch {
    return null;
  }
}
