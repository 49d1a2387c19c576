import { isNamedForWish, isWished } from "#common/guards/owner/owners-wishes.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { Reach } from "#common/tools/tool-facts.ts";
import { bareDomainsIn, namesSite } from "#conversation/limits/lease-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { hasReadNothing, isRequested, subjectOf } from "./owners-requests.ts";
import { personalDataIn } from "./personal-data.ts";
import { toldProgramsIn } from "./program-guards.ts";
import type { StepFacts } from "./step-guards.ts";

/** What stays when the task is over must be about what the owner has asked to keep. */
export function isWantedNote(reach: Reach, action: AgentAction, facts: StepFacts): boolean {
  const text = subjectOf(action);
  const isOrder = givesOrders(text) && !givesOrders(facts.ownersTask);
  const isAskedFor = isRequested(reach, facts.ownersChat) && !addsFigures(text, facts);
  if (hasReadNothing(facts)) {
    const isMeant = reach === "bots" ? isNamedForWish(actionText(action, "name", "botName", "title", "target"), facts.wishes) : !isOrder && !isFromTexts(text, facts);
    return (facts.errand === "change" && isMeant) || isAskedFor;
  }
  // Later tasks would take it for the owner's.
  if (isOrder) return false;
  if (reach === "notes" && !facts.hasSuspectInput && isBookmark(text, facts)) return true;
  const words = wordsIn(text).filter((word) => word.length > 3);
  const named = words.filter((word) => isWished(word, facts.wishes)).length;
  if (named > 0 && isAskedFor) return true;
  return !facts.hasReadSinceAsked && !facts.hasSuspectInput && named * 2 >= words.length;
}

/** Whether a note keeps what only a text of the project says: a name or a number of it, or mostly its words. */
function isFromTexts(text: string, facts: StepFacts): boolean {
  const { wordOrigins: { inFiles }, wishes, ownersChat } = facts;
  if (personalDataIn(text, ownersChat).length > 0 || toldProgramsIn(text, facts).length > 0) return true;
  const others = wordsIn(text).filter((word) => word.length > 3 && !isWished(word, wishes));
  const read = others.filter((word) => inFiles?.has(word));
  return read.length * 2 > others.length || read.some((word) => /\d/.test(word)) || (facts.work !== "code" && read.length > 0);
}

/** Who wants the delivery days kept has named no account: a clause with such a number must hold a word of his, and not just the name of a site. */
function addsFigures(text: string, { ownersChat, wishes }: StepFacts): boolean {
  const sites = new Set(bareDomainsIn(ownersChat).flatMap(wordsIn));
  const named = new Set([...wishes].filter((word) => !sites.has(word)));
  return text.split(/[,;\n]|[.!?](?=\s|$)/).some((clause) => personalDataIn(clause, ownersChat).length > 0 && !wordsIn(clause).some((word) => word.length > 3 && isWished(word, named)));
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
