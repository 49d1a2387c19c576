import type { AskModel } from "#conversation/intent/classify-task-intent.ts";
import type { Reading } from "#conversation/reading/reading.ts";

/** What messages of the owner's say beyond their tasks, by their text. All others say nothing. */
export type Readings = Record<string, Partial<Reading>>;

/** A quick model that knows these messages: `readsAs({ "Ach, ohne Zucker": { interrupts: true } })`. */
export function readsAs(readings: Readings): AskModel {
  return async ({ userPrompt }) => readingIn(JSON.stringify(userPrompt), readings);
}

/** The answer to a question that stands somewhere in a JSON text. */
export function readingIn(json: string, readings: Readings): string {
  const isAbout = (message: string) => json.includes(JSON.stringify(`His message: ${JSON.stringify(message)}`).slice(1, -1));
  const [, says = {}] = Object.entries(readings).find(([message]) => isAbout(message)) ?? [];
  return JSON.stringify(says);
}
