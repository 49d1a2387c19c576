import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { handlesFiles } from "#common/guards/programs/kinds-of-programs.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../tool-step.ts";
import { findLaidOver } from "./laid-over.ts";
import { readCommand } from "./read-command.ts";

const [mostNamed, mostShown] = [8, 30];
/** Of these, a word names no folder that goes: "npm test", "git add src", "eslint src". */
const namesOthers = /^(?:bun|git|make|npm|npx|pnpm|yarn|biome|eslint|oxlint|prettier|tsc)$/;

const losesChanges = /^(?:checkout|reset|restore|stash|switch)$/;
/** "git checkout -b mint" takes the owner's changes along; "git checkout ." throws them away. */
const forces = /^(?:\.|--|-f|--force|--hard|--discard-changes)$/;

/** "echo tea > notes.txt", "rm -r old" and "git checkout ." don't say how much stands there, and "npm run deploy" not that it pushes. */
export async function findTakenByCommand(step: Pick<ToolStep, "action" | "task">): Promise<string[]> {
  const reading = await readCommand(step);
  if (!reading) return [];
  const { own, called, files } = reading;
  const named = [...new Set(own.flatMap(pathsIn))].filter((path) => /\.\w+$/.test(path)).slice(0, mostNamed);
  // What other programs do with a folder, the files that they run there say.
  const taking = [...own, ...called.filter(({ words: [program = ""] }) => handlesFiles.test(program))].filter(({ words: [program = ""] }) => !namesOthers.test(program));
  return [
    ...(await files.read(named)).map(({ path, text }) => `the project's file ${path}, with ${counted(text.split("\n").length, "line")}`),
    ...foldersAmong([...new Set(taking.flatMap(pathsIn))], files.names),
    ...(await findLaidOver([...own, ...called], files)),
    ...(await workTakenByGit([...own, ...called], files.folder)),
  ];
}

function pathsIn({ folder, words: [, ...rest] }: PlainCommand): string[] {
  return rest.filter((word) => word !== "." && !word.startsWith("-")).map((word) => inPlace(folder, word.replace(/\*.*$/, "")));
}

function foldersAmong(paths: readonly string[], files: readonly string[]): string[] {
  return paths.slice(0, mostNamed).flatMap((folder) => {
    const within = files.filter((path) => folder !== "" && path.startsWith(`${folder}/`));
    return within.length > 0 ? `the project's folder ${folder}, with ${counted(within.length, "file")}: ${someNames(within, mostShown)}` : [];
  });
}

/** Which files git's commands work on without naming them, and where they go. */
async function workTakenByGit(commands: readonly PlainCommand[], project: string): Promise<string[]> {
  const git = commands.filter(({ words: [program] }) => program === "git");
  const words = git.map(({ words: [, ...rest] }) => rest);
  const does = (deed: string) => words.some((rest) => rest.includes(deed));
  const losesOpen = words.some((rest) => rest.some((word) => losesChanges.test(word)) && (rest.some((word) => forces.test(word)) || rest.some((word) => /^(?:restore|stash)$/.test(word))));
  if (!losesOpen && !does("clean") && !does("push")) return [];
  const cwd = [project, git[0]?.folder].filter(Boolean).join("/");
  const work = await getShellBridge()?.gitListOpenWork?.({ cwd }).catch(() => null);
  if (!work?.ok) return [];
  const { uncommitted, ignored, unpushed, servers } = work;
  return [
    losesOpen && tell("not committed, and perhaps the owner's own work", uncommitted),
    // What is cleaned away may also be new.
    does("clean") && tell("kept by nothing else", [...uncommitted, ...ignored]),
    does("push") && tell("not on that server yet", does("commit") ? [...uncommitted, ...unpushed] : unpushed),
    does("push") && tell("the servers that git knows here", servers),
  ].filter((line): line is string => Boolean(line));
}

function tell(what: string, names: readonly string[]): string {
  return names.length > 0 ? `${what}: ${someNames([...new Set(names)], mostShown)}` : "";
}
