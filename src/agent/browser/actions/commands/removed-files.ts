import { inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { unknownPart } from "#common/guards/programs/shell-line.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { filesGivenTo } from "./given-names.ts";
import { filesMeantBy, pattern, unset } from "./meant-files.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";
import { tellGone } from "./way-back.ts";

const mostShown = 30;

/** Which files a command takes away where it doesn't name them, as the shell will work it out: "rm -f *lock*", "ls *.tmp | xargs rm", "cd dist; rm -rf *". */
export async function findRemoved(reading: CommandReading): Promise<string[]> {
  const { own, called, files, start } = reading;
  const commands = [...own, ...called];
  const told: string[] = [];
  const all = new Set<string>();
  for (const [place, command] of commands.entries()) {
    if (!removesFiles(command)) continue;
    const { folder } = command;
    // Where "cd" fails, a shell goes on.
    const isMissing = folder !== start && !folder.startsWith("..") && !isAway(folder) && !commands.slice(0, place).some(({ words }) => words.some((word) => inPlace(start, word) === folder)) && !(await files.hasFolder(folder));
    const where = isMissing ? start : folder;
    if (isMissing) told.push(`there is no folder ${folder}, so the command may go on in ${start || "the project's own folder"}`);
    const given = await filesGivenTo(commands, place, files);
    for (const file of given ?? []) all.add(file);
    if (given && given.length > 0) told.push(`“${command.words.join(" ")}” means ${counted(given.length, "file")} of the project: ${someNames(rarestFirst(given), mostShown)}`);
    const operands = command.words.slice(1).filter((word) => !word.startsWith("-") && !(given && (command.words[0] === "find" || word.includes("$") || word === command.reads)));
    if (command.getsWords && !given) told.push(`files that only the command before it names, for ${command.words.join(" ")}`);
    for (const word of operands) {
      const meant = filesMeantBy(word, where, files.names, command.words[0] === "find");
      for (const file of meant) all.add(file);
      const isPlain = !pattern.test(word) && !word.includes("$") && !isMissing && !command.getsWords;
      const unclear = word.includes(unknownPart) ? `what only the shell will know, for “${word}”` : word.search(unset) !== -1 && `“${word}” where nothing is set for its name`;
      if (unclear) told.push(unclear);
      if (!isPlain && meant.length > 0) told.push(`${counted(meant.length, "file")} of the project, by “${word}”: ${someNames(meant, mostShown)}`);
    }
  }
  return [...new Set(told), ...(await findUnkept([...all], files.folder))];
}

export function removesFiles({ words, standsIn }: PlainCommand): boolean {
  return standsIn !== "text" && (factsOf(words[0] ?? "").removes === true || (words[0] === "find" && words.includes("-delete")));
}

/** Of files that go, those for which there is no way back. */
export async function findUnkept(gone: readonly string[], folder: string): Promise<string[]> {
  const work = gone.length > 0 ? await getShellBridge()?.gitListOpenWork?.({ cwd: folder }).catch(() => null) : null;
  const open = work?.ok ? [...work.uncommitted, ...work.ignored] : [];
  const unkept = gone.filter((path) => open.some((one) => one === path || (one.endsWith("/") && path.startsWith(one))));
  return tellGone("what goes, and nothing else keeps", unkept, folder);
}
