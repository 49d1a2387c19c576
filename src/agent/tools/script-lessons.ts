import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { ScriptRun } from "#common/operations/coder-operations.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { frontierEditTaints } from "#knowledge/lessons/edit-taint.ts";
import { distillVerifiedLesson, errorSignatureOf } from "#knowledge/lessons/lesson-distiller.ts";
import { keepLesson, recallLesson } from "#knowledge/lessons/local-lessons.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { linesIn } from "./known-lines.ts";
import type { OpenFile } from "./project-file.ts";

/** A command as it was run: each folder has an "npm test" of its own. */
interface Command {
  label: string;
  folder: string;
}

interface Edit {
  /** As the file stood when the command failed. */
  before: string;
  now: string;
  hidesSecrets: boolean;
}

/** A command that failed, and what has been changed since. */
interface OpenFailure {
  command: string;
  folder: string;
  projectPath: string;
  exitCode: number;
  output: string;
  /** By path, the newest first. */
  edits: ReadonlyMap<string, Edit>;
}

const mostFailures = 5;
const mostLinesTold = 3;
const openFailures = chatFact<readonly OpenFailure[]>([]);

/** The project's file is about to be another one: that may mend what has failed in this chat. */
export function noteFileEdit(task: TaskFacts, { projectPath, path, text, hidesSecrets }: OpenFile, now: string): void {
  frontierEditTaints.recordFileEdit(`${projectPath}/${path}`, task.model.model);
  openFailures.update(task.sessionId, (failures) => failures.map((failure) => {
    if (failure.projectPath !== projectPath) return failure;
    const edit = { before: failure.edits.get(path)?.before ?? text, now, hidesSecrets };
    return { ...failure, edits: new Map([[path, edit], ...[...failure.edits].filter(([other]) => other !== path)]) };
  }));
}

/**
 * Learns from a run: a check that failed, and passes after edits, has shown how its error is mended. For a failed one, gives
 * how the same error was mended before; "" when nothing is known.
 */
export async function learnFromRun(task: TaskFacts, { label, folder }: Command, run: ScriptRun, tellsOfAll: boolean): Promise<string> {
  const command = oneLine(label.replace(/\s2>&1/g, ""));
  const failures = openFailures.get(task.sessionId);
  const { id: projectId = "", path: projectPath = "" } = task.project ?? {};
  if (run.exitCode > 0) {
    const output = tellingPartOf(run);
    const earlier = failures.find((failure) => failure.command === command && failure.folder === folder);
    const others = failures.filter((failure) => failure !== earlier);
    // Where the error is another one than before, what was changed for that has nothing to do with it.
    const isSame = earlier !== undefined && errorSignatureOf(earlier.output) === errorSignatureOf(output);
    const edits = isSame ? earlier.edits : new Map<string, Edit>();
    const failure = { command, folder, projectPath, exitCode: run.exitCode, output, edits };
    openFailures.set(task.sessionId, [...others, failure].slice(-mostFailures));
    return recallLesson(output, projectId).catch(() => "");
  }
  if (run.exitCode !== 0 || !tellsOfAll) return "";
  const mended = failures.filter((failure) => {
    return failure.folder === folder && (failure.command === command || failure.command.startsWith(`${command} -- `));
  });
  openFailures.set(task.sessionId, failures.filter((failure) => !mended.includes(failure)));
  for (const { exitCode, output, edits } of mended) {
    const texts = (await getShellBridge()?.projectReadFiles?.(projectPath, [...edits.keys()]).catch(() => null)) ?? [];
    // What was tried in vain and put back has mended nothing, and neither has what the owner has taken back.
    const lasting = [...edits].filter(([, { before, now }], place) => before !== now && (texts[place] ?? now) === now);
    const lesson = distillVerifiedLesson({
      failedExitCode: exitCode, passedExitCode: run.exitCode, generatorModelId: task.model.model,
      editedFiles: lasting.map(([path]) => `${projectPath}/${path}`),
      failedStderr: output, fixSummary: lasting.map(describeEdit).join("; "), passedCommand: command,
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

function describeEdit([path, { before, now, hidesSecrets }]: readonly [string, Edit]): string {
  if (hidesSecrets) return path;
  const [old, current] = [linesIn(before), linesIn(now)];
  const only = (lines: readonly string[], others: readonly string[]) => {
    const known = new Set(others);
    const told = lines.filter((line) => !known.has(line)).slice(0, mostLinesTold);
    return told.map((line) => `"${shorten(scrubSensitiveText(line).scrubbedText, 120)}"`).join(", ") || "nothing";
  };
  return `${path}: ${before ? `${only(old, current)} became ${only(current, old)}` : `a new file, from ${only(current.slice(0, 1), [])}`}`;
}
