/*
 * Lets a look see more before it answers, either the output of a command or the answer of a
 * service. showingFor picks the source by the step and returns undefined where there is none;
 * showAll then runs what was asked for and joins it into one text. Commands pass several checks
 * before they run, and a null from any of them becomes a note that this can't be shown.
 */
import { onlyAsks } from "#common/guards/programs/asking-commands.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { hasAgreedToPrograms } from "#projects/hub/program-methods.ts";
import { findChangedBy } from "../commands/changed-secrets.ts";
import { inShort } from "../commands/files-in-short.ts";
import { projectOfStep } from "../commands/project-of-step.ts";
import { readingOf } from "../commands/read-command.ts";
import { runToRead } from "../commands/run-to-read.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { showCommands } from "./second-look-prompt.ts";
import { withoutSecrets } from "./without-secrets.ts";

/** What a look may have shown before it answers. */
export interface Showing {
  /** How it asks for that. */
  question: string;
  /** Null where it can't be shown. */
  show: (wanted: string) => Promise<string | null>;
}

/**
 * Further wishes are dropped without a word: of five, the first three are shown.
 */
const mostShown = 3;
const longest = { head: 3000, tail: 1000 };

export async function showingFor(step: ToolStep, { service }: StepFacts): Promise<Showing | undefined> {
  const { action } = step;
  if (action.tool === "run_local_script") return { question: showCommands, show: (command) => printedBy(step, command) };
  // Loaded only for a step that has a service; the result may still be undefined when that service
  // has no known readings.
  return service ? (await import("./show-at-service.ts")).showingAtService(step.action) : undefined;
}

export async function showAll({ show }: Showing, wanted: readonly string[]): Promise<string> {
  const shown = wanted.slice(0, mostShown).map(async (one) => {
    const text = await show(one);
    // Null and "" differ here: refused, or run with nothing to tell.
    return `${shorten(oneLine(one), 200)}\n${text === null ? "[This can't be shown.]" : inShort(text, longest) || "[It says nothing.]"}`;
  });
  // All run at once, yet the texts keep the order of the wishes. One that throws fails the whole.
  return (await Promise.all(shown)).join("\n\n");
}

/** A folder's own settings may hide a change as "binary", or let a program tell something else of it. */
function withTexts(command: string): string {
  // "git diff HEAD" becomes "git diff --text --no-textconv --no-ext-diff HEAD"; "git difftool"
  // stays as it is.
  return command.replace(/^(git (?:diff|log|show))(?= |$)/, "$1 --text --no-textconv --no-ext-diff");
}

async function printedBy(step: ToolStep, command: string): Promise<string | null> {
  const project = projectOfStep(step);
  // Without a project, or without consent to its programs, mayRunFolder is false.
  if (!onlyAsks(command, { mayRunFolder: project !== null && hasAgreedToPrograms(project) })) return null;
  const reading = await readingOf(step);
  // Nobody could hide them in what it shows.
  if (reading && (await findChangedBy(command, { ...reading, start: "" })).length > 0) return null;
  const run = await runToRead(withTexts(command), reading?.files.folder ?? "");
  // Errors are told only when the command failed. Secrets go out of the whole text here, before
  // showAll shortens it, so that no cut can split one and leave half.
  return run && withoutSecrets([run.stdout, run.exitCode === 0 ? "" : run.stderr].join("\n").trim());
}
