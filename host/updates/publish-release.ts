/*
 * Packs a release with the project's own script and uploads the result through the gh program. The
 * conditions are checked once, when findPublisher is called; the function it returns then empties
 * the folder, packs and uploads. Each step starts after the one before has succeeded, and a
 * program's failure comes back as an answer that isn't ok.
 */
import { existsSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { UpdateAnswer } from "#common/operations/update-operations.ts";
import { findProgram } from "../programs/find-program.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";

const mostOutput = 1000;

interface PublisherOptions {
  root: string;
  dataFolder: string;
  /** Such as "quendrel/studio". */
  repository: string;
  programs: Pick<RunningPrograms, "start">;
}

export type PublishRelease = (tag: string, notes: string) => Promise<UpdateAnswer>;

/** For the maker's own computer, which has the key that releases are signed with. Null on all others. */
export function findPublisher({ root, dataFolder, repository, programs }: PublisherOptions): PublishRelease | null {
  const github = findProgram(["gh"], []);
  if (!github || !repository || !process.env["DARAVOR_RELEASE_KEY"] || !existsSync(join(root, "src"))) return null;

  return async (tag, notes) => {
    const folder = join(dataFolder, "release");
    // Whatever lies in this folder after packing is uploaded, so leftovers of an earlier release
    // have to go first.
    await rm(folder, { recursive: true, force: true });
    const packing = await run(process.execPath, ["scripts/pack-release.mjs", folder, notes]);
    if (packing) return { ok: false, message: `GitHub publish failed: ${packing}` };
    const files = (await readdir(folder)).map((name) => join(folder, name));
    // After "--" nothing is read as an option, even a tag that begins with a dash.
    const problem = await run(github, ["release", "create", `--repo=${repository}`, `--title=${tag}`, `--notes=${notes}`, "--", tag, ...files]);
    return problem ? { ok: false, message: `GitHub publish failed: ${problem}` } : { ok: true, message: `Published release to GitHub (${repository})!` };
  };

  /** Gives what went wrong, "" for nothing. */
  async function run(program: string, args: string[]): Promise<string> {
    let output = "";
    // Keeps the last 1000 characters, since the reason for a failure usually stands at the end.
    const running = programs.start(program, args, { cwd: root, onOutput: (_source, text) => (output = (output + text).slice(-mostOutput)) });
    return (await running.ended) === 0 ? "" : output.trim() || "it gives no reason";
  }
}
