import { randomUUID } from "node:crypto";
import { runGit } from "./run-git.ts";

/** "index ab1485d..bb0cd22 100644"; where branches were merged, there are more before the dots. */
const versions = /^index ([\da-f]{7,64}(?:,[\da-f]{7,64})*)\.\.([\da-f]{7,64})/m;

/** The whole texts between which git's changes lie. What was only just written, git doesn't have yet. */
export async function readVersions(diff: string, folder: string): Promise<[path: string, text: string][]> {
  const named = diff.split(/^(?=diff --)/m).flatMap((part) => {
    const [, path = ""] = /^diff --(?:git .* "?b\/|cc |combined )(.+?)"?$/m.exec(part) ?? [];
    const [, before = "", after = ""] = versions.exec(part) ?? [];
    return [...before.split(","), after].filter((id) => /[^0]/.test(id)).map((id) => ({ path, id }));
  });
  if (named.length === 0) return [];
  const mark = randomUUID();
  const printed = await runGit(folder, ["cat-file", `--batch=${mark}%(objectname)`], { input: `${named.map(({ id }) => id).join("\n")}\n` }).catch(() => "");
  const found = printed.split(mark).slice(1).map((one) => ({ id: one.slice(0, one.indexOf("\n")), text: one.slice(one.indexOf("\n") + 1) }));
  return named.flatMap(({ path, id }) => found.filter((one) => one.id.startsWith(id)).slice(0, 1).map(({ text }): [string, string] => [path, text]));
}
