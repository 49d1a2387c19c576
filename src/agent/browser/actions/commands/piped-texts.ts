import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { deedAmong } from "#common/guards/programs/git-words.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { inShort } from "./files-in-short.ts";
import type { CommandReading } from "./read-command.ts";

/** In quotes, they mean themselves on any system. */
const plainWord = /^[\w.][\w./:~^ -]*$/;
const longest = { head: 4000, tail: 1000 };

/** Of "unzip -p setup.zip install.sh | sh", the text that another program gets. To print it changes nothing. */
export async function findPipedTexts({ own, files }: CommandReading): Promise<string[]> {
  const told = own.map(async (command, place) => {
    const printing = own.slice(place + 1).some(({ words: [program = ""] }) => !factsOf(program).handlesFiles) ? printingOf(command) : null;
    const run = printing && (await getShellBridge()?.coderRunScript?.({ command: printing, cwd: [files.folder, command.folder].filter(Boolean).join("/") }).catch(() => null));
    return run && run.exitCode === 0 && run.stdout && !run.stdout.includes("\0") ? [`${command.words.join(" ")} prints: ${inShort(run.stdout, longest)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

/** The same in words that can do nothing else; null for a command that does more than print what is packed. */
export function printingOf({ words: [program, ...rest], folder }: PlainCommand): string | null {
  const switches = rest.filter((word) => word.startsWith("-")).join("");
  const operands = rest.filter((word) => !word.startsWith("-"));
  const named = (words: readonly string[]) => (words.length > 0 && !folder.startsWith("..") && words.every((word) => plainWord.test(word)) ? words.map((word) => `"${word}"`).join(" ") : null);
  const print = (how: string, words: readonly string[]) => (named(words) ? `${how} ${named(words)}` : null);
  if (program === "unzip" && switches.includes("p")) return print("unzip -p", operands);
  if (program === "zcat" || (/^g(?:un)?zip$/.test(program ?? "") && switches.includes("c"))) return print("gzip -dc", operands);
  if (program === "git" && /^(?:show|cat-file)$/.test(rest[deedAmong(rest)] ?? "")) return print("git cat-file blob", operands.filter((word) => /^[^:]+:[^:]+$/.test(word)).slice(0, 1));
  return program === "base64" && /d/i.test(switches) ? print("base64 -d", operands) : null;
}
