import { middleCut } from "#common/text/middle-cut.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText, wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { isKnownInChat, noteKnownLines } from "./known-lines.ts";

/**
 * What a program printed or a file holds, for the model. It may have been written by anybody, and surely was where it was fetched. `written` are the
 * lines as they stand in the file, where the model reads them with their numbers, or otherwise in another form.
 */
export function asOutsideOutput(text: string, sourceLabel: string, task: TaskFacts, wasFetched = false, written = ""): string {
  const rawText = middleCut(text, { head: 24_000, tail: 16_000 });
  // What the agent has just written itself doesn't come from outside.
  const recordTaint = wasFetched || !isKnownInChat(task, written || rawText);
  noteKnownLines(task, rawText);
  const { wrappedText, injectionSignals } = wrapUntrustedExternalData({ rawText, sourceLabel, sessionId: task.sessionId, recordTaint });
  return wasFetched || injectionSignals.length > 0 ? wrappedText : escapeOutsideText(rawText);
}
