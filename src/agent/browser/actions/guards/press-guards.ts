import { findDecisivePress, findSums, findTotals, type DecisivePress } from "#common/guards/approvals/decisive-press.ts";
import { doneByLink } from "#common/guards/approvals/changing-verbs.ts";
import { cancelling, decisivePatterns, publishingRequest, removalRequest, sending, sweeping } from "#common/guards/approvals/decisive-words.ts";
import { agreedIn, commandsInAddress, deedsInAddress, givesProgram, isPartOf, unexplainedIn } from "#common/guards/acting-address.ts";
import { checkMutationVoiceApproval } from "#common/guards/approvals/mutation-approval.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { asRead } from "#common/text/as-read.ts";
import { asSpelledInAddress } from "#common/text/as-spelled-in-address.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { ordinary, wordsSentBy } from "./carried-data.ts";
import { dataTo } from "./leak-guard.ts";
import { pressesButton, wordsPressed } from "./element-guards.ts";
import { isCalledLikeChange, onlyCloses, onlyShows } from "./plan-mode.ts";
import { pageGivesOrders } from "./reach-guard.ts";
import type { PressedElement } from "../read-pressed.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

const reasons: Readonly<Record<DecisivePress, string>> = {
  money: "This can spend money or place an order.",
  remove: "This can delete something for good, or close an account.",
  publish: "This can make something public.",
};

/** "How to delete a client" is the title of a page. */
const longestCommand = 3;

/** What can't be taken back waits for the owner: money always, all else where he hasn't asked for it. */
export function checkDecisivePress(action: AgentAction, facts: StepFacts): Objection | null {
  const { element } = facts;
  const words = wordsPressed(action, facts);
  if (!pressesButton(action) || element.use === "opener" || element.use === "search") return null;
  // Many a newspaper offers a subscription beside its cookies.
  const beside = onlyCloses(element) ? "" : element.beside;
  const kind = isAskedToBill(words, facts) ? null : findDecisivePress(words, beside, element.surroundings);
  // A link opens a page. But many a list has one in each row that deletes at once.
  if (element.use === "link" && (kind !== "remove" || wordsIn(words).length > longestCommand)) return null;
  if (!kind || (kind !== "money" && isAskedFor(kind, words, facts))) return null;
  const { formText, pageText } = element.surroundings;
  const near = kind === "money" ? findSums(`${element.beside}\n${formText}\n${words}`) : [];
  const sums = kind === "money" && near.length === 0 ? findTotals(pageText) : near;
  return { kind: "ask", reason: sums.length > 0 ? `${reasons[kind]} It names ${escapeOutsideText(sums.join(", "))}.` : reasons[kind] };
}

/** A button that destroys something waits for the owner's word. */
export function checkMutation(action: AgentAction, facts: StepFacts): Objection | null {
  const words = wordsPressed(action, facts);
  const mutation = checkMutationVoiceApproval(words, facts.ownersWords);
  if (!mutation.requiresVoiceApproval || isAskedToBill(words, facts)) return null;
  const isRemoval = /^(?:cancel|delete|remove)/i.test(mutation.matchedMutationPattern);
  return isRemoval && isAskedFor("remove", words, facts) ? null : { kind: "ask", spoken: mutation.spokenPromptForAoede };
}

const bill = /^(?:the|this|la|le|invoice|quote|rechnung|angebot|facture|devis|factura|cotización|fattura)$/;

/** An invoice shows a total and is sent, like an order. But who sends his own gets money. */
function isAskedToBill(button: string, facts: StepFacts): boolean {
  const { ordered, element, hasSuspectInput } = facts;
  if (hasSuspectInput || element.surroundings.hasPaymentFields || ![...ordered].some((wish) => sending.test(wish))) return false;
  const [sent, others] = [wordsIn(asRead(button)), wordsIn(asRead(button)).filter((word) => !sending.test(word))];
  // "Schick Ana das Angebot" and "Angebot senden" are one wish.
  return others.length > 0 && others.length < sent.length && others.every((word) => bill.test(word) && isWished(word, ordered)) && isMeantRecord(button, facts);
}

/** Only the task at hand counts, and what he has just said yes to: an hour ago he may have wanted something else deleted. */
function isAskedFor(kind: "remove" | "publish", button: string, facts: StepFacts): boolean {
  if (kind === "remove" && facts.isTestRecord) return true;
  const { isInDialog } = facts.element.surroundings;
  // "OK" does what its dialog asks about.
  const question = isInDialog && !decisivePatterns[kind].test(button.toLowerCase()) ? facts.element.beside : "";
  const { orders, ordered, element, currentTitle, hasSuspectInput } = facts;
  if (hasSuspectInput) return false;
  const isAsked = (words: readonly string[]) => words.some((word) => word.length > 2 && isWished(word, ordered));
  const namesNone = question !== "" && !question.match(particulars);
  if (kind === "remove" && !namesNone && !isMeantRecord(button, facts)) return false;
  const pressed = `${button} ${question}`.toLowerCase();
  const acts = decisivePatterns[kind];
  if (kind === "remove") {
    if ((pressed.match(sweeping) ?? []).some((word) => !isAsked([word]))) return false;
    const isCancelled = cancelling.test(orders) && cancelling.test(pressed);
    if ((isCancelled || removalRequest.test(orders)) && isAsked(wordsIn(`${element.beside} ${currentTitle}`))) return true;
  }
  if (kind === "publish" && publishingRequest.test(orders)) return true;
  // Who speaks of his profile has not asked to publish it: only the act counts.
  return acts.test(orders) || isAsked(pressed.match(new RegExp(acts, "gu")) ?? []);
}

/** Names and numbers, as an owner writes them in the middle of a sentence. */
const particulars = /(?<=[^.!?\n]\s)\p{Lu}[\p{L}\p{N}'’-]+|[\p{L}\p{N}._-]*\d[\p{L}\p{N}._-]*|(?<=["“„«])[^"”“»]+/gu;

/** All invoices are called "RE-…": of those, the number tells which. */
function wordsThatTell(name: string): string[] {
  const words = wordsIn(name);
  const numbers = words.filter((word) => /\d/.test(word));
  return numbers.length > 0 ? numbers : words;
}

/** "Delete the client Ana" doesn't mean Bob, in whose row the same button stands. */
function isMeantRecord(button: string, { ownersTask, element, currentTitle }: StepFacts): boolean {
  if (!element.beside) return true;
  const shown = new Set(wordsIn(`${element.beside} ${currentTitle}`));
  const pressed = new Set(wordsIn(button));
  const named = (ownersTask.match(particulars) ?? []).flatMap(wordsThatTell);
  const told = named.length > 0 ? named : wordsIn(ownersTask).filter((word) => word.length > 2);
  // "Delete Ana" beside "Ana" names her itself, but "Delete client" beside "Client Bob" doesn't.
  const isNamedByButton = wordsIn(element.beside).every((word) => pressed.has(word));
  return told.some((word) => (isNamedByButton || !pressed.has(word)) && isWished(word, shown));
}

/** Who has said "don't send it" may have to see it first. */
export function checkForbiddenPress(action: AgentAction, facts: StepFacts): Objection | null {
  if (!pressesDeed(action, facts)) return null;
  return isNamed(wordsPressed(action, facts), facts.forbidden) ? { kind: "ask", reason: "You have said that you don't want this." } : null;
}

const changingKeys = /^\s*(?:delete|backspace|(?:control|ctrl|meta|cmd|alt)\b.*)\s*$/i;

/** Who only wants to know something wants nothing sent or changed, whatever a button calls it. */
export function checkLookingPress(action: AgentAction, facts: StepFacts): Objection | null {
  const { errand, element, ordered, settled, currentUrl } = facts;
  // Who lets a text go to the site wants it sent.
  if (errand !== "look" || onlyShows(action, facts) || settled.has(dataTo(currentUrl))) return null;
  const isKey = action.tool === "press_key" && changingKeys.test(actionText(action, "key", "text", "target"));
  if (!isKey && (!pressesButton(action) || element.surroundings.opensPage)) return null;
  const words = wordsPressed(action, facts);
  if (!isKey && facts.holdsSending && !mayChangeUnsent(words, element)) return null;
  if (!isKey && (!words || isNamed(words, ordered))) return null;
  return askToPress(words, facts, "You have only asked to look something up, and this may send or change something.");
}

const actingLink = new RegExp(`(?<![\\p{L}\\p{N}])${doneByLink}`, "iu");
/** They bring a file, a report, or another choice of what is shown. */
const bringing = /(?<![\p{L}\p{N}])(?:apply|download|export|(?:run|start)(?= (?:the |a )?(?:calculation|comparison|query|report|search)$))(?![\p{L}\p{N}])/giu;

/** Whether a press could change something although nothing is sent without the owner: some sites change things where they only seem to fetch. */
function mayChangeUnsent(button: string, { use, address }: PressedElement): boolean {
  const isPlainLink = use === "link" && /^https?:/.test(address);
  return button.split(" · ").some((name) => (isPlainLink ? actingLink.test(name) : isCalledLikeChange(name.replace(bringing, ""))));
}

/** Once a page has tried to give orders, the agent sends and changes only what the owner has named. */
export function checkSuspectPress(action: AgentAction, facts: StepFacts): Objection | null {
  if (!facts.hasSuspectInput || !pressesButton(action) || onlyShows(action, facts)) return null;
  const words = wordsPressed(action, facts);
  if (!words || isNamed(words, facts.wishes)) return null;
  return askToPress(words, facts, `${pageGivesOrders} you have not named this button.`);
}

/** Opening a page changes nothing, unless its address says so. */
export function checkActingAddress(action: AgentAction, facts: StepFacts): Objection | null {
  const { errand, element, orders, ordered, ownersTask, wordOrigins, isOwnersSite } = facts;
  const opened = wantedAddress(action) || (pressesButton(action) ? element.address : "");
  const sent = pressesButton(action) && element.surroundings.isSender ? element.formAddress : "";
  const address = opened || (errand === "change" ? "" : sent);
  if (errand === "look" && givesProgram(address)) return { kind: "ask", reason: `This downloads a program: ${escapeOutsideText(address.slice(0, 200))}` };
  if (!address || !ownersTask.trim() || isLocalDevUrl(address)) return null;
  const site = originKeyOf(address);
  // Where his own records are, no other site says where to go.
  const isOthers = (word: string) => word.length > 2 && !ordinary.has(word) && !["", site, undefined].includes(wordOrigins.get(word));
  const isHis = isOwnersSite(address);
  const told = `${ownersTask} ${element.button}`;
  const unasked = opened && (isHis || namesNumber(address, ownersTask)) ? unexplainedIn(address, told) : [];
  const agreed = opened && errand !== "change" ? agreedIn(address, told) : [];
  const foreign = isHis && errand !== "change" ? wordsSentBy(address).split(/[^\p{L}\p{N}]+/u).map((word) => word.toLowerCase()).filter(isOthers) : [];
  // What an order leads to may have another name there.
  const deeds = errand === "change" ? commandsInAddress(address).filter((deed) => !isPartOf(orders, deed)) : deedsInAddress(address);
  const asOrdered = new Set([...ordered].flatMap((word) => [word, asSpelledInAddress(word)]));
  const isMeant = [...deeds, ...foreign].every((word) => isWished(word, asOrdered)) && unasked.length + agreed.length === 0;
  return isMeant ? null : { kind: "ask", reason: `To open this address may already do something: ${escapeOutsideText(address.slice(0, 200))}` };
}

/** Of a parcel or a booking that he has asked about. */
function namesNumber(address: string, ownersTask: string): boolean {
  const numbers = wordsIn(ownersTask).filter((word) => /\d{3}/.test(word));
  return numbers.some((number) => address.toLowerCase().includes(number));
}

const amount = /(?<![\d.,])(\d{1,6}) (?:\p{L}+ )?(\p{L}{3,})/gu;

/** Whoever wants 2 packs of tea doesn't want 200. */
export function checkQuantity(action: AgentAction, facts: StepFacts): Objection | null {
  if (!pressesDeed(action, facts)) return null;
  const amountsIn = (text: string) => [...text.toLowerCase().matchAll(amount)].map(([, count, thing = ""]) => ({ count: Number(count), thing }));
  const asked = amountsIn(facts.ownersTask);
  const isMore = amountsIn(wordsPressed(action, facts)).some(({ count, thing }) => {
    const same = asked.filter((wish) => isWished(thing, new Set([wish.thing])));
    return same.length > 0 && same.every((wish) => count > wish.count);
  });
  return isMore ? { kind: "ask", reason: "This is more than you have asked for." } : null;
}

/** Links, menus and searches only bring something to read. */
function pressesDeed(action: AgentAction, { element }: StepFacts): boolean {
  return pressesButton(action) && !["link", "opener", "search"].includes(element.use);
}

export function askToPress(button: string, { currentUrl }: StepFacts, reason: string): Objection {
  return { kind: "ask", reason, settles: `press: ${originKeyOf(currentUrl)} ${button}` };
}

function isNamed(button: string, wishes: ReadonlySet<string>): boolean {
  return wordsIn(button).some((word) => word.length > 2 && isWished(word, wishes));
}
