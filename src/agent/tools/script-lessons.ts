import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { ScriptRun } from "#common/operations/coder-operations.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { frontierEditTaints } from "#knowledge/lessons/edit-taint.ts";
import { distillVerifiedLesson, errorSignatureOf } from "#knowledge/lessons/lesson-distiller.ts";
import { keepLesson, recallLesson } from "#knowledge/lessons/local-lessons.ts";
import { linesIn } from "./known-lines.ts";
import type { OpenFile } from "./project-file.ts";

/** A command that failed, and what has been changed since. */
interface OpenFailure {
  command: string;
  exitCode: number;
  output: string;
  /** Path → what was changed there last; the newest first. */
  edits: ReadonlyMap<string, string>;
}

const mostFailures = 5;
const openFailures = chatFact<readonly OpenFailure[]>([]);

/** The project's file is about to be another one: that may mend what has failed in this chat. */
export function noteFileEdit(task: TaskFacts, { path, text, hidesSecrets }: OpenFile, content: string): void {
  frontierEditTaints.recordFileEdit(path, task.model.model);
  const change = hidesSecrets ? path : `${path}: ${describeChange(text, content)}`;
  openFailures.update(task.sessionId, (failures) => failures.map((failure) => {
    return { ...failure, edits: new Map([[path, change], ...[...failure.edits].filter(([other]) => other !== path)]) };
  }));
}

/**
 * Learns from a run: a check that failed, and passes after edits, has shown how its error is mended. For a failed one, gives
 * how the same error was mended before; "" when nothing is known.
 */
export async function learnFromRun(task: TaskFacts, label: string, run: ScriptRun, tellsOfAll: boolean): Promise<string> {
  const command = oneLine(label.replace(/\s2>&1/g, ""));
  const failures = openFailures.get(task.sessionId);
  const projectId = task.project?.id ?? "";
  if (run.exitCode > 0) {
    const output = tellingPartOf(run);
    const earlier = failures.find((failure) => failure.command === command);
    const others = failures.filter((failure) => failure !== earlier);
    // Where the error is another one than before, what was changed for that has nothing to do with it.
    const isSame = earlier !== undefined && errorSignatureOf(earlier.output) === errorSignatureOf(output);
    const edits = isSame ? earlier.edits : new Map<string, string>();
    openFailures.set(task.sessionId, [...others, { command, exitCode: run.exitCode, output, edits }].slice(-mostFailures));
    return recallLesson(output, projectId).catch(() => "");
  }
  if (run.exitCode !== 0 || !tellsOfAll) return "";
  const mended = failures.filter((failure) => failure.command === command || failure.command.startsWith(`${command} -- `));
  openFailures.set(task.sessionId, failures.filter((failure) => !mended.includes(failure)));
  for (const { exitCode, output, edits } of mended) {
    const lesson = distillVerifiedLesson({
      failedExitCode: exitCode, passedExitCode: run.exitCode, editedFiles: [...edits.keys()], generatorModelId: task.model.model,
      failedStderr: output, fixSummary: [...edits.values()].join("; "), passedCommand: command,
    });
    if (lesson.ok) await keepLesson(lesson, projectId).catch(() => {});
  }
  return "";
}

const namedError = /\b\w*(?:error|exception)(?:\s?\[\w+\]|\sTS\d+)?:\s/i;
const placeFirst = /^\S+?[(:]\d+[,:]\d+\)?:?\s*(?:-\s*)?/;

/** The lines that name an error, without where it stands; else all that was said. */
function tellingPartOf({ stderr, stdout }: ScriptRun): string {
  const lines = linesIn(`${stderr}\n${stdout}`).filter((line) => !/^npm (?:err|notice|warn)/i.test(line));
  const named = lines.filter((line) => namedError.test(line)).map((line) => line.replace(placeFirst, ""));
  return (named.length > 0 ? named : lines).slice(0, 40).join("\n");
}

function describeChange(before: string, after: string): string {
  const [old, current] = [linesIn(before), linesIn(after)];
  const firstOnly = (lines: readonly string[], others: readonly string[]) => {
    const known = new Set(others);
    const line = lines.find((candidate) => !known.has(candidate));
    return line === undefined ? "nothing" : `"${shorten(scrubSensitiveText(line).scrubbedText, 120)}"`;
  };
  return before ? `${firstOnly(old, current)} became ${firstOnly(current, old)}` : `a new file, from ${firstOnly(current, [])}`;
}
