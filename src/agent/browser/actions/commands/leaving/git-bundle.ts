import { strFromU8 } from "fflate";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { rarestFirst } from "../rarest-first.ts";
import { runToRead } from "../run-to-read.ts";

const mostShown = 30;

/** A packed history also holds what was deleted long ago. "" for any other file, and for a history that isn't this folder's. */
export async function tellBundle(bytes: Uint8Array, cwd: string): Promise<string> {
  const start = strFromU8(bytes.subarray(0, 4000), true);
  if (!/^# v\d git bundle\n/.test(start)) return "";
  const commits = Array.from(start.matchAll(/^[\da-f]{40,64}(?= )/gm), ([commit]) => commit);
  const run = await runToRead(`git log --name-only --format= ${commits.join(" ")}`, cwd);
  const names = [...new Set(run?.exitCode === 0 ? run.stdout.split("\n").filter(Boolean) : [])];
  return names.length > 0 ? `all versions of ${counted(names.length, "file")}, also of deleted ones: ${someNames(rarestFirst(names), mostShown)}` : "";
}
