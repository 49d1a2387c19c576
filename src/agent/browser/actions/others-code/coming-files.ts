import { bringingOf, type Bringing } from "#common/guards/programs/brings-files.ts";
import { commandsOfLine } from "#common/guards/programs/runs-own-code.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { ToolStep } from "../tool-step.ts";
import { lineOf, projectOfStep } from "./line-of-step.ts";

const mostNamed = 3;
const longestName = 60;

type Work = Extract<Bringing, { from: "git" }>;

/**
 * To be called before a step runs. Gives what notes afterwards that it has brought files of others into the project, which changes `files`; null where
 * it can't.
 */
export async function followComingFiles(step: Pick<ToolStep, "action" | "task" | "isOwners">): Promise<((files: readonly string[] | null) => Promise<void>) | null> {
  const line = step.isOwners ? "" : lineOf(step);
  const project = line ? projectOfStep(step) : null;
  if (!project?.programs) return null;
  const coming = commandsOfLine(line).flatMap((command) => bringingOf(command) ?? []);
  const named = (await Promise.all(coming.map((one) => (one.from === "git" ? nameOthersWork(one, project) : `“${shorten(oneLine(line), longestName)}”`)))).filter(Boolean);
  if (named.length === 0) return null;
  const [isFromOutside, isOnlyPrinted] = [coming.some(({ from }) => from === "outside"), coming.every(({ from }) => from === "print")];
  return async (files) => {
    const way = [...new Set(named)].join(" and ");
    if (files && files.length > 0) await projectHub.noteBroughtFiles(project.id, `${files.length} ${files.length === 1 ? "file" : "files"} that came with ${way}: ${namesInShort(files)}`);
    // An archive may lie where no changes are kept.
    else if (isFromOutside || (files === null && !isOnlyPrinted)) await projectHub.noteBroughtFiles(project.id, `What came with ${way}`);
  };
}

/** Others have chosen them, and the owner reads them beside a button. */
function namesInShort(names: readonly string[]): string {
  return someNames(names.map((name) => middleCut(name, { head: 10, tail: 30, note: () => "…" })), mostNamed);
}

/** Whose work git would lay out here: "“origin/mint” (by Tom)". "" for the owner's and his agent's own, and for what his team's server has for his usual branch. */
export async function nameOthersWork({ folder, deed, refs }: Work, project: ProjectRecord): Promise<string> {
  const { gitReadSource: readSource, gitFindOthersWork: findWork } = getShellBridge() ?? {};
  const cwd = [project.path, folder].filter(Boolean).join("/");
  const source = await readSource?.({ cwd }).catch(() => null);
  const upstream = source?.ok && project.programs?.sources.includes(sourceIn(source)) ? source.upstream : "";
  if (deed === "pull") {
    const isUsual = upstream !== "" && (refs.length === 0 || upstream === refs.join("/") || (refs.length === 1 && upstream.startsWith(`${refs[0]}/`)));
    return isUsual ? "" : `“${refs.join("/") || (source?.ok && source.upstream) || "git pull"}”`;
  }
  // What only the shell knows may be anybody's.
  const unknown = refs.find((ref) => /[$`]/.test(ref));
  if (unknown) return `“${unknown}”`;
  const found = refs.length > 0 ? await findWork?.({ cwd, names: [...refs], known: upstream ? [upstream] : [] }).catch(() => null) : null;
  return found?.ok && found.commits > 0 ? `“${refs.join(" ")}” (by ${namesInShort(found.authors)})` : "";
}

/** As an agreed project keeps it. */
export function sourceIn({ upstream, server }: { upstream: string; server: string }): string {
  return upstream && server ? `${upstream} ${server}` : "";
}
