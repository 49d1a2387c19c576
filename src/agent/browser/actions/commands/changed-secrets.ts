import { inPlace } from "#common/guards/programs/commands-in.ts";
import { readsForChanges } from "#common/guards/programs/free-commands.ts";
import type { TamePart } from "#common/guards/programs/tame-commands.ts";
import { hidden, hideSecretsInDiff } from "#common/projects/secrets/hidden-secrets.ts";
import { findSecrets } from "#common/projects/secrets/secrets-in-file.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../tool-step.ts";
import { readingOf, type CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

/** The host leaves out the middle of what is longer. */
const mostPrinted = 32_000;

/** Where passwords or keys stand of which a command would show parts, or another form: there, nobody could hide them. */
export async function findChangedSecrets(step: Pick<ToolStep, "action" | "task" | "readCommand">): Promise<string[]> {
  const command = actionText(step.action, "command");
  const reading = readsForChanges(command).length > 0 ? await readingOf(step) : null;
  return reading ? findChangedBy(command, reading) : [];
}

/** The same of a command that only a look asks for. */
export async function findChangedBy(command: string, reading: Pick<CommandReading, "files" | "start">): Promise<string[]> {
  const found = readsForChanges(command).map((part) => (part.program.startsWith("git ") ? findInHistory(part, reading) : findInFiles(part, reading)));
  return [...new Set((await Promise.all(found)).flat())];
}

export async function tellChangedSecrets(step: Parameters<typeof findChangedSecrets>[0]): Promise<string[]> {
  return (await findChangedSecrets(step)).map((place) => `passwords or keys may stand in ${place}; what the command shows of them in parts, or in another form, can't be hidden from the assistant's model`);
}

async function findInHistory({ line }: TamePart, { files, start }: Pick<CommandReading, "files" | "start">): Promise<string[]> {
  const { stdout = "" } = (await runToRead(line, files.folder, start)) ?? {};
  return stdout.length > mostPrinted || hideSecretsInDiff(stdout).includes(hidden) ? [`what “${line}” shows`] : [];
}

async function findInFiles(part: TamePart, { files, start }: Pick<CommandReading, "files" | "start">): Promise<string[]> {
  const isDeep = part.program === "grep" && part.switches.some((name) => /^-\w*r|^--recursive$/.test(name));
  const named = isDeep ? await findSearched(part, files.folder, start) : part.paths;
  const found = await files.readWhole(named.map((path) => inPlace(start, path)));
  const holding = await Promise.all(found.map(async ({ path, text }) => {
    // One that is there, and too large to be read, may hold anything.
    if (text === null) return files.has(path) ? [path] : [];
    const known = await getShellBridge()?.projectKnownSecrets?.(files.folder, path);
    return findSecrets(path, text, known).length > 0 ? [path] : [];
  }));
  return holding.flat();
}

/** Of a whole folder, only the files in which it finds something count. */
async function findSearched({ line }: TamePart, folder: string, start: string): Promise<string[]> {
  const { stdout = "" } = (await runToRead(line.replace(/^grep/, "grep -l"), folder, start)) ?? {};
  return stdout.split("\n").filter(Boolean);
}
