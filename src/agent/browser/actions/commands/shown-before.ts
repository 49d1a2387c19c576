/*
 * Shows what at most three commands print at this moment. Those that pass onlyAsks run in the
 * step's folder, and each answer goes under its command, with secrets hidden and the text cut
 * short.
 */
import { onlyAsks } from "#common/guards/programs/asking-commands.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { ToolStep } from "../tool-step.ts";
import { inShort } from "./files-in-short.ts";
import { readingOf } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const mostCommands = 3;
const longest = { head: 3000, tail: 1000 };

/** What a look wants to know before it answers: each command runs only if it does nothing but ask. */
export async function showBefore(step: ToolStep, commands: readonly string[]): Promise<string> {
  const folder = (await readingOf(step))?.files.folder ?? "";
  const shown = commands.slice(0, mostCommands).map(async (command) => {
    const run = onlyAsks(command) ? await runToRead(command, folder) : null;
    // null stays null when nothing was run, while an empty string means that the command ran and
    // printed nothing; the answer tells these apart. stderr counts only after a failure.
    const printed = run && [run.stdout, run.exitCode === 0 ? "" : run.stderr].join("\n").trim();
    return `${shorten(oneLine(command), 200)}\n${printed === null ? "[This can't be shown.]" : inShort(hideEnvSecrets(printed), longest) || "[It prints nothing.]"}`;
  });
  return (await Promise.all(shown)).join("\n\n");
}
