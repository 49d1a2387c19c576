import { isWebAiChatUrl } from "#agent/consult/chat/find-provider.ts";
import { errandOf } from "#common/guards/owner/errand.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { withoutNegatedClauses } from "#common/guards/prompt-cues.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { isWebSearch } from "#common/net/web-search.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { mayKnowAll, ordinary } from "./carried-data.ts";
import type { StepFacts } from "./step-guards.ts";

/**
 * The names from the owner's records that a text would tell others. Before a stranger can have led the agent, it may look up anybody;
 * afterwards only whom he has told it to look up there.
 */
export function namesTold(written: string, address: string, facts: StepFacts): string[] {
  const { ownNames, wordOrigins, ownersChat, ownersTask, errand, hasReadSinceAsked, hasMetStrangers, hasSuspectInput } = facts;
  // His own mailbox holds words of strangers, but those don't get to see what the web is searched for.
  const isLed = hasSuspectInput || (isWebSearch(address) ? hasMetStrangers : hasReadSinceAsked);
  if (!isLed || isLocalDevUrl(address)) return [];
  const owners = new Set(wordsIn(ownersChat));
  const site = originKeyOf(address);
  const isMeant = (place: string) => {
    if (mayKnowAll(address, facts)) return true;
    // Whether he wants an AI chat asked at all, another guard knows.
    return speaksOf(place, ownersTask) && (errand === "change" || isWebAiChatUrl(address) || asksToFind(place, address, ownersTask));
  };
  const told = [...new Set(wordsIn(written))].filter((word) => {
    const place = ownNames.get(word)?.place;
    if (place === undefined || ordinary.has(word) || isWished(word, owners)) return false;
    const home = originKeyOf(place);
    // Other pages know it as well.
    const isPublic = ![undefined, home].includes(wordOrigins.get(word));
    return !isPublic && home !== site && (hasSuspectInput || !isMeant(place));
  });
  return told.length > 1 || told.some((word) => ownNames.get(word)?.isFull) ? told : [];
}

/** Whether a word belongs to somebody in his records whom he has told the agent to look up there. */
export function isToBeLookedUp(word: string, address: string, { ownNames, ownersTask, hasSuspectInput }: StepFacts): boolean {
  const place = ownNames.get(word)?.place;
  return place !== undefined && !hasSuspectInput && speaksOf(place, ownersTask) && asksToFind(place, address, ownersTask);
}

/** "The supplier" stands in suppliers.txt, and on crm.test/suppliers. */
function speaksOf(place: string, ownersTask: string): boolean {
  const path = /^https?:/i.test(place) ? (parseWebAddress(place)?.pathname ?? "") : place;
  const words = new Set(wordsIn(ownersTask));
  return namesSite(ownersTask, place) || wordsIn(path).some((word) => word.length > 3 && !ordinary.has(word) && isWished(word, words));
}

const finding =
  /(?<!\p{L})(?:look(?: [\p{L}'’]+){0,5} up|look (?:for|up)|find(?! out)|search|google|research|locate|such\p{L}*|finde|recherchier\p{L}*|busca|encuentra|cherche[rz]?|trouve[rz]?|cerca|trova|zoek|vind)(?!\p{L})/iu;

/** "See at companies.test whether anyone is insolvent" */
const aboutThem = /(?<!\p{L})(?:whether|if|ob|si|se) (?:any(?:one|body)?|either|he|one|she|they|eine[rs]?|er|jemand|sie|alguien|alguno|elle|ils?|quelqu['’]un|qualcuno)(?!\p{L})/iu;
const lookingThere = /^\P{L}*(?:check|look (?:in|on)|see|schau\p{L}* (?:auf|bei|in)|sieh\p{L}* (?:auf|bei|in)?|mira en|regarde[rz]? sur|guarda su) ?\S+\.\p{L}+(?: (?:for (?:it|that|them)|nach))?\P{L}*$/iu;

/** "Find his address at companies.test" and "is the supplier listed at companies.test", but not "read at tips.test how to remind him". */
function asksToFind(place: string, address: string, ownersTask: string): boolean {
  const clauses = withoutNegatedClauses(ownersTask).split(/[.!?;]+(?=\s|$)|\n|,|(?<!\p{L})(?:and|then|und|dann|y|luego|et|puis|e|poi)(?!\p{L})/u).filter((clause) => clause.trim());
  return clauses.some((clause, index) => {
    if (isWebSearch(address)) return finding.test(clause);
    if (!namesSite(clause, address)) return false;
    // "Is he insolvent? companies.test knows": such a clause only says where to look.
    const isPointing = errandOf(`\n${clause}`) === null || lookingThere.test(clause);
    return finding.test(clause) || aboutThem.test(clause) || speaksOf(place, isPointing ? `${clauses[index - 1] ?? ""} ${clause}` : clause);
  });
}
