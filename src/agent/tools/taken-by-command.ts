/*
 * Works out what a shell command could overwrite, delete, discard or send away, and tells it in
 * lines of plain text. The command is split into plain commands, whose words are turned into paths
 * within the project. Those paths are then looked up as files and as folders, and git's own list
 * of open work is asked where a git command touches files without naming them. A lookup that fails
 * adds no line, so an empty result doesn't prove that nothing is lost.
 */
import { commandsIn, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../browser/actions/tool-step.ts";

const [mostNamed, mostShown, mostListed] = [8, 30, 5000];
const namesOthers = /^(?:bun|git|make|npm|npx|pnpm|yarn)$/;
/**
 * An unreadable file is given this same text below, so that it is left out just like one that
 * doesn't exist.
 */
const missing = "File not found:";

const losesChanges = /^(?:checkout|reset|restore|stash|switch)$/;
/** "git checkout -b mint" takes the owner's changes along; "git checkout ." throws them away. */
const forces = /^(?:\.|--|-f|--force|--hard|--discard-changes)$/;

/** "echo tea > notes.txt", "rm -r old" and "git checkout ." don't say how much stands there. */
export async function findTakenByCommand({ action, task }: Pick<ToolStep, "action" | "task">): Promise<string[]> {
  const shell = getShellBridge();
  const folder = task.project?.path;
  if (!folder || !shell?.projectReadFile) return [];
  // Makes the folder relative to the project: "./shop/" and "/shop" both become "shop".
  const start = actionText(action, "cwd").trim().replace(/^\.?\/+|\/+$/g, "");
  const commands = commandsIn(actionText(action, "command"));
  const wordsOf = ({ folder: at, words: [, ...rest] }: PlainCommand) => rest.filter((word) => word !== "." && !word.startsWith("-")).map((word) => inPlace(start, at, word.replace(/\*.*$/, "")));
  const words = [...new Set(commands.flatMap(wordsOf))];
  // In "npm test" and "git add src", a word is no folder that goes.
  const places = [...new Set(commands.filter(({ words: [program = ""] }) => !namesOthers.test(program)).flatMap(wordsOf))];
  const files = words.filter((word) => /\.\w+$/.test(word)).slice(0, mostNamed);
  const texts = await Promise.all(files.map(async (path) => [path, await shell.projectReadFile?.(folder, path).catch(() => missing) ?? missing] as const));
  const named = texts.flatMap(([path, text]) => (text.startsWith(missing) ? [] : `the project's file ${path}, with ${counted(text.split("\n").length, "line")}`));
  return [...named, ...(await foldersAmong(places, folder)), ...(await workTakenByGit(commands, [folder, start].filter(Boolean).join("/")))];
}

/**
 * Resolves "." and ".." without asking the disk: "shop" and "../old" give "old". A ".." at the top
 * has nothing left to take away, so the path stays at the project's root.
 */
function inPlace(...parts: string[]): string {
  return parts.join("/").split("/").reduce<string[]>((path, part) => (part === ".." ? path.slice(0, -1) : part && part !== "." ? [...path, part] : path), []).join("/");
}

async function foldersAmong(words: readonly string[], cwd: string): Promise<string[]> {
  if (words.length === 0) return [];
  const listed = await getShellBridge()?.coderListRepoFiles?.({ cwd, query: "", limit: mostListed }).catch(() => null);
  if (!listed?.ok) return [];
  return words.slice(0, mostNamed).flatMap((word) => {
    // The slash keeps "old" from matching "older/a.ts". An empty word, the project's root, would
    // match nothing useful and is skipped.
    const within = listed.files.filter((path) => word !== "" && path.startsWith(`${word}/`));
    return within.length > 0 ? `the project's folder ${word}, with ${counted(within.length, "file")}: ${someNames(within, mostShown)}` : [];
  });
}

/** Which files git's commands work on without naming them, and where they go. */
async function workTakenByGit(commands: readonly PlainCommand[], cwd: string): Promise<string[]> {
  const words = commands.flatMap(({ words: [program, ...rest] }) => (program === "git" ? [rest] : []));
  const does = (deed: string) => words.some((rest) => rest.includes(deed));
  // Both words have to stand in the same git command. "git reset --hard" counts and "git checkout
  // -b mint" doesn't, while restore and stash count without any forcing word.
  const losesOpen = words.some((rest) => rest.some((word) => losesChanges.test(word)) && (rest.some((word) => forces.test(word)) || rest.some((word) => /^(?:restore|stash)$/.test(word))));
  if (!losesOpen && !does("clean") && !does("push")) return [];
  const work = await getShellBridge()?.gitListOpenWork?.({ cwd }).catch(() => null);
  if (!work?.ok) return [];
  const { uncommitted, ignored, unpushed, servers } = work;
  // With a commit in the same line, as in "git commit -am tea && git push", what is uncommitted
  // now goes to the server too.
  return [
    losesOpen && tell("not committed, and perhaps the owner's own work", uncommitted),
    // What is cleaned away may also be new.
    does("clean") && tell("kept by nothing else", [...uncommitted, ...ignored]),
    does("push") && tell("not on that server yet", does("commit") ? [...uncommitted, ...unpushed] : unpushed),
    does("push") && tell("the servers that git knows here", servers),
  ].filter((line): line is string => Boolean(line));
}

/**
 * The lists may be joined from two, so a file that stands in both is named once. Without names the
 * text is empty, and the caller filters it out.
 */
function tell(what: string, names: readonly string[]): string {
  return names.length > 0 ? `${what}: ${someNames([...new Set(names)], mostShown)}` : "";
}
