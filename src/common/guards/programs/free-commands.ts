import { isPlainPath } from "./plain-paths.ts";
import { readTameLine, type TamePart } from "./tame-commands.ts";

/**
 * Whether a command only shows something of the task's project or of the computer; of files elsewhere, their names at most. Asked about the command and
 * its folder exactly as the step names them: the host reads the command by the same rules.
 */
export function isFreeCommand(command: string, cwd = ""): boolean {
  return readTameLine(command)?.every(({ adds }) => !adds) === true && (cwd.trim() === "" || isPlainPath(cwd));
}

/** What the host starts without a shell, and git so that nothing of the folder runs. Null for any other line. */
export function readHostsCommands(line: string): TamePart[] | null {
  const parts = readTameLine(line);
  return parts?.some(({ adds }) => adds === "files") ? null : parts;
}

/**
 * Whether a command only puts something new into the project, or gives a file another name, if nothing stands there yet. What a shell runs may show no
 * file's text: only the host leaves out those with keys.
 */
export function isAddingCommand(command: string): boolean {
  const parts = readTameLine(command);
  return parts?.some(({ adds }) => adds) === true && (readHostsCommands(command) !== null || !parts.some(({ adds, looksElsewhere, showsText }) => adds === "by git" || looksElsewhere || showsText));
}

/** What it reads, it needn't be told. */
const findsByItself = /^(?:git |grep$)/;

/** Those commands of a line whose text is shown in another form, by themselves or by what reads it from them. */
export function readsForChanges(line: string): TamePart[] {
  let isChanged = false;
  return (readTameLine(line) ?? []).toReversed().filter(({ program, paths, changesLines, showsText, sign }) => {
    isChanged = changesLines || (isChanged && sign === "|");
    return isChanged && showsText && (paths.length > 0 || findsByItself.test(program));
  });
}
