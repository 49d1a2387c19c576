import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { noteNamesOfFile } from "#conversation/limits/own-names.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText, wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { noteKnownLines } from "./known-lines.ts";

/** What a program printed or a file holds, for the model. It may have been written by anybody, and surely was where it was fetched. */
export function asOutsideOutput(text: string, sourceLabel: string, task: TaskFacts, wasFetched = false): string {
  const rawText = middleCut(text, { head: 24_000, tail: 16_000 });
  noteKnownLines(task, rawText);
  if (!wasFetched) noteNamesOfFile(task.sessionId, sourceLabel, rawText);
  if (!wasFetched && detectInjectionSignals(rawText).length === 0) return escapeOutsideText(rawText);
  return wrapUntrustedExternalData({ rawText, sourceLabel, sessionId: task.sessionId }).wrappedText;
}
