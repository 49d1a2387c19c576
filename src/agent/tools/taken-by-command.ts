import { commandsIn, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import type { OpenWork } from "#common/operations/git-operations.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../browser/actions/tool-step.ts";

const [mostNamed, mostShown, mostListed] = [8, 30, 5000];
const namesOthers = /^(?:bun|git|make|npm|npx|pnpm|yarn)$/;
const missing = "File not found:";

/** Which of git's files a command works on without naming them. */
const takenByGit: Readonly<Record<string, keyof OpenWork>> = {
  checkout: "uncommitted", clean: "ignored", push: "unpushed", reset: "uncommitted", restore: "uncommitted", stash: "uncommitted", switch: "uncommitted",
};
const asTold: Readonly<Record<keyof OpenWork, string>> = {
  uncommitted: "not committed, and perhaps the owner's own work",
  ignored: "kept by nothing else",
  unpushed: "not on that server yet",
};

/** "echo tea > notes.txt", "rm -r old" and "git checkout ." don't say how much stands there. */
export async function findTakenByCommand({ action, task }: Pick<ToolStep, "action" | "task">): Promise<string[]> {
  const shell = getShellBridge();
  const folder = task.project?.path;
  if (!folder || !shell?.projectReadFile) return [];
  const start = actionText(action, "cwd").trim().replace(/^\.?\/+|\/+$/g, "");
  const commands = commandsIn(actionText(action, "command"));
  const wordsOf = ({ folder: at, words: [, ...rest] }: PlainCommand) => rest.filter((word) => /^[\w./-]*\w\/?$/.test(word) && !word.startsWith("-")).map((word) => inPlace(start, at, word));
  const words = [...new Set(commands.flatMap(wordsOf))];
  // In "npm test" and "git add src", a word is no folder that goes.
  const places = [...new Set(commands.filter(({ words: [program = ""] }) => !namesOthers.test(program)).flatMap(wordsOf))];
  const files = words.filter((word) => /\.\w+$/.test(word)).slice(0, mostNamed);
  const texts = await Promise.all(files.map(async (path) => [path, await shell.projectReadFile?.(folder, path).catch(() => missing) ?? missing] as const));
  const named = texts.flatMap(([path, text]) => (text.startsWith(missing) ? [] : `the project's file ${path}, with ${counted(text.split("\n").length, "line")}`));
  return [...named, ...(await foldersAmong(places, folder)), ...(await workTakenByGit(commands, [folder, start].filter(Boolean).join("/")))];
}

function inPlace(...parts: string[]): string {
  return parts.join("/").split("/").filter((part) => part && part !== ".").join("/");
}

async function foldersAmong(words: readonly string[], cwd: string): Promise<string[]> {
  if (words.length === 0) return [];
  const listed = await getShellBridge()?.coderListRepoFiles?.({ cwd, query: "", limit: mostListed }).catch(() => null);
  if (!listed?.ok) return [];
  return words.slice(0, mostNamed).flatMap((word) => {
    const within = listed.files.filter((path) => path.startsWith(`${word}/`));
    return within.length > 0 ? `the project's folder ${word}, with ${counted(within.length, "file")}: ${someNames(within, mostShown)}` : [];
  });
}

async function workTakenByGit(commands: readonly PlainCommand[], cwd: string): Promise<string[]> {
  const kinds = new Set(commands.flatMap(({ words: [program, ...rest] }) => (program === "git" ? rest.flatMap((word) => takenByGit[word] ?? []) : [])));
  const work = kinds.size > 0 ? await getShellBridge()?.gitListOpenWork?.({ cwd }).catch(() => null) : null;
  if (!work?.ok) return [];
  // What is cleaned away may also be new.
  const filesOf = (kind: keyof OpenWork) => (kind === "ignored" ? [...work.uncommitted, ...work.ignored] : work[kind]);
  return [...kinds].flatMap((kind) => (filesOf(kind).length > 0 ? `${asTold[kind]}: ${someNames(filesOf(kind), mostShown)}` : []));
}
