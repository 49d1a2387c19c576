import { middleCut } from "#common/text/middle-cut.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { intentClassifierPrompt } from "./intent-classifier-prompt.ts";
import { classifyIntentFastPath, classifyIntentOffline } from "./intent-rules.ts";
import { parseIntentClassification } from "./parse-intent-reply.ts";
import { replaceIntentClassification, storeIntentClassification } from "./session-intent.ts";
import type { IntentClassifierInput } from "./task-intent.ts";

/** One short question to a model. Null when none answers. */
export type AskModel = (question: {
  systemPrompt: string;
  userPrompt: string;
  signal: AbortSignal | undefined;
}) => Promise<string | null>;

export interface PromptFacts extends Omit<IntentClassifierInput, "userPrompt"> {
  /** Left out where no model may be asked. */
  askModel?: AskModel | undefined;
}

/**
 * Finds out what kind of task a prompt is, and keeps that for its chat session. Nobody has to wait for a
 * model: where the rules leave a doubt, their guess stands until the model's answer takes its place.
 */
export function classifyTaskIntent(prompt: string, { askModel, ...facts }: PromptFacts, signal?: AbortSignal): void {
  const input = { ...facts, userPrompt: prompt };
  const certain = classifyIntentFastPath(input);
  const classification = certain ?? classifyIntentOffline(input);
  storeIntentClassification(input.sessionId, classification);
  if (certain || !askModel) return;

  const question = { systemPrompt: intentClassifierPrompt, userPrompt: questionAbout(input), signal };
  void askModel(question).catch(() => null).then((reply) => {
    const better = parseIntentClassification(reply ?? "", input);
    if (better) replaceIntentClassification(input.sessionId, classification, better);
  });
}

function questionAbout({ userPrompt, currentUrl = "" }: IntentClassifierInput): string {
  // What follows the path can be secret, and says little.
  const [page = ""] = currentUrl.split(/[?#]/);
  return [
    page && page !== "about:blank" && `Open in the browser: ${page}`,
    `User prompt:\n"""\n${middleCut(hideSpokenSecrets(userPrompt), { head: 1500, tail: 500 })}\n"""`,
  ].filter(Boolean).join("\n\n");
}
