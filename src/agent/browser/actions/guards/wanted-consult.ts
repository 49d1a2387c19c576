/*
 * Matches the owner's orders against patterns built from the names of the chat that the step would
 * go to. Suspect input or another tool ends it at once, and the files are looked at only after the
 * order is found.
 */
import { findProvider, namesOf } from "#agent/consult/chat/find-provider.ts";
import { isNamedForWish } from "#common/guards/owner/owners-wishes.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { fileName } from "#common/text/file-name.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { WebAiProviderId } from "#settings/web-ai-providers.ts";
import type { StepFacts } from "./step-guards.ts";

const asking =
  "ask|consult|have|let|get|use|frage?|befrage?|lass|nutze?|demande[rz]? à|consulte[rz]?|pregunta(?:le)? a|consulta(?: a)?|chiedi a|pergunte (?:ao?|à)|vraag(?: aan)?|zapytaj|спроси(?: у)?";
/**
 * "Show the draft to" fits: a verb, at most 60 characters without a comma or a new line, then the
 * preposition. The lookahead keeps "given" from counting as "give".
 */
const handing = "(?:ask|get|send|show|give|run|check|review|discuss|submit|double-check)(?!\\p{L})[^,\\n]{0,60}? (?:by|from|past|to|with)";
const little = "(?: (?:the|my|our|mal|bitte|auch|doch|den|das|mein|el|la|le|il|o))?";

/** The owner has told the agent to ask this very AI chat, and the files that go there are those that he speaks of. */
export function isWantedConsult(action: AgentAction, facts: StepFacts): boolean {
  if (action.tool !== "consult_web_ai" || facts.hasSuspectInput) return false;
  if (!isToldToAsk(findProvider(actionText(action, "siteName"), facts.currentUrl), facts.orders)) return false;
  const files = Array.isArray(action.contextFiles) ? action.contextFiles.map(String) : [];
  // A step without files passes here, as every() holds for an empty list. Only the last extension
  // goes: "cart.test.ts" is looked for as "cart.test".
  return files.every((path) => isNamedForWish(fileName(path).replace(/\.[^.]*$/, ""), facts.wishes));
}

function isToldToAsk(provider: WebAiProviderId, ownersOrders: string): boolean {
  const names = `(?:${namesOf(provider).map(escapePattern).join("|")})(?![\\p{L}\\p{N}])`;
  const orders = [
    `(?:${asking}|${handing})${little} ${names}`,
    `(?:what|whether|if|how)(?: does| would)? ${names} (?:think|say|find|make)`,
    `${names}['’]s (?:opinion|view|advice|take)`,
  ];
  // The lookbehind keeps the "ask" in "task" from starting an order.
  const order = new RegExp(`(?<![\\p{L}\\p{N}])(?:${orders.join("|")})`, "iu");
  return order.test(ownersOrders);
}
