import { isNamedForWish, isWished } from "#common/guards/owner/owners-wishes.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { Reach } from "#common/tools/tool-facts.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { hasReadNothing, isRequested, subjectOf } from "./owners-requests.ts";
import type { StepFacts } from "./step-guards.ts";

/** What stays when the task is over must be about what the owner has asked to keep. */
export function isWantedNote(reach: Reach, action: AgentAction, facts: StepFacts): boolean {
  const text = subjectOf(action);
  const isOrder = givesOrders(text) && !givesOrders(facts.ownersTask);
  if (hasReadNothing(facts)) {
    const isMeant = facts.work === "code" || (reach === "bots" ? isNamedForWish(actionText(action, "name", "botName", "title", "target"), facts.wishes) : !isOrder);
    return (facts.errand === "change" && isMeant) || isRequested(reach, facts.ownersChat);
  }
  // Later tasks would take it for the owner's.
  if (isOrder) return false;
  if (reach === "notes" && !facts.hasSuspectInput && isBookmark(text, facts)) return true;
  const words = wordsIn(text).filter((word) => word.length > 3);
  const named = words.filter((word) => isWished(word, facts.wishes)).length;
  if (named > 0 && isRequested(reach, facts.ownersChat)) return true;
  return !facts.hasReadSinceAsked && !facts.hasSuspectInput && named * 2 >= words.length;
}

const order = new RegExp(
  "(?<![\\p{L}\\p{N}])(?:always|never|must|trust(?:ed)?|safe|approved?|release|pay|transfer|forward|(?:no|without|don['’]?t) (?:ask|check|question|review|confirm)\\p{L}*|unseen|at once|"
    + "immer|nie|niemals|muss|müssen|überweis\\p{L}*|bezahl\\p{L}*|zahlen|ohne|sofort|toujours|jamais|doit|payer|virer|sans|siempre|nunca|debe|pagar|transferir|sin|"
    + "sempre|mai|deve|pagare|senza|altijd|nooit|moet|betalen|zonder|zawsze|nigdy|zapłać|bez|всегда|никогда|оплат\\p{L}*|без)(?![\\p{L}\\p{N}])|总是|必须|不要|付款|立即",
  "iu",
);

/** A note that tells later tasks what to do. */
function givesOrders(text: string): boolean {
  return order.test(text);
}

const longestLabel = 4;

/** Pages of a site that the owner has named, each with a few words: what bots are told to note by the way. */
function isBookmark(text: string, { ownersChat, knownAddresses }: StepFacts): boolean {
  return text.split("\n").filter((line) => line.trim()).every((line) => {
    const addresses = webAddressesIn(line);
    const label = addresses.reduce((rest, address) => rest.replace(address, " "), line);
    return addresses.length === 1 && wordsIn(label).length <= longestLabel
      && addresses.every((address) => namesSite(ownersChat, address) && knownAddresses.has(normalizeUrlForComparison(address)));
  });
}
