import { findSums } from "#common/guards/approvals/decisive-press.ts";
import { asksForRemoval } from "#common/guards/approvals/decisive-words.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { daysNamedIn } from "#common/text/days-named.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { numbersIn, numbersSaidIn } from "#common/text/numbers-said.ts";
import { shorten } from "#common/text/shorten.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { bareDomainsIn, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { isJoinedFrom } from "./carried-data.ts";
import { isForSecret } from "./element-guards.ts";
import { personalDataIn } from "./personal-data.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** How it words an order is the agent's affair. To whom, how much, when and where comes from the owner, from his record or from what stood there. */
export function checkUnsaidFacts(action: AgentAction, facts: StepFacts): Objection | null {
  const { element, errand, ownersTask, ownersChat, orders, currentUrl } = facts;
  if (action.tool !== "type" || !ownersTask.trim() || vaultHandleIn(action) || isLocalDevUrl(currentUrl)) return null;
  const text = actionText(action, "text");
  if (element.use === "search") return askToName(numbersSearched(text, facts));
  // Who only asks has nothing told to anybody.
  if (errand !== "change") return askToName(codesRead(text, facts));
  if (isForSecret(action, element)) return !text.trim() || ownersChat.includes(text.trim()) ? null : { kind: "ask", reason: "You have not named this secret." };
  if (!text.trim()) {
    const isLost = wordsIn(element.held).length > longestEntry && !asksForRemoval(orders);
    return isLost ? { kind: "ask", reason: "This takes away all that stands there." } : null;
  }
  if (element.isForProse && isOtherThanQuoted(text, facts)) return { kind: "ask", reason: "You have given another text." };
  if (element.isForProse && isForAnother(facts)) return { kind: "ask", reason: "You have named somebody else." };
  const values = valuesIn(text, facts);
  const unsaid = values.length > 0 ? values : [...new Set([...mailsIn(text, action, facts), ...dataIn(text, facts), ...(element.isForProse ? codesRead(text, facts) : [])])];
  return askToName(unsaid);
}

function askToName(unsaid: readonly string[]): Objection | null {
  const names = escapeOutsideText(shorten(unsaid.join(", "), 300));
  return unsaid.length > 0 ? { kind: "ask", reason: `You have not named ${names}.`, settles: `naming ${names}` } : null;
}

/** Whoever searches for a telephone number, or for a code out of his records, tells it. */
function numbersSearched(text: string, { ownersChat, currentUrl, wordOrigins, isOwnersSite }: StepFacts): string[] {
  const here = originKeyOf(currentUrl);
  const isHis = (word: string) => {
    const origin = wordOrigins.get(word) ?? "";
    return origin !== "" && origin !== here && isOwnersSite(`https://${origin}`);
  };
  const personal = personalDataIn(text, ownersChat).filter((found) => /\d{3}/.test(found) && !wordsIn(found).some((word) => wordOrigins.get(word) === here));
  return [...new Set([...personal, ...codesIn(text).filter((code) => !ownersChat.includes(code) && wordsIn(code).some(isHis))])];
}

const dayOrTime = /(?<!\d)(?:[0-3]?\d[-./][01]?\d[-./](?:\d\d){1,2}|(?:19|20)\d\d(?:-\d\d){0,2}|[012]?\d[:.h][0-5]\d)(?!\d)/g;

/** "4471", "90-12-33", "XK7-99-PQ" and "bluebird77" may open something. */
function codesIn(text: string): string[] {
  const tokens = text.replace(dayOrTime, " ").match(/[\p{L}\p{N}][\p{L}\p{N}-]*/gu) ?? [];
  return tokens.filter((token) => token.replace(/\D/g, "").length > 2 || (/\d/.test(token) && /\p{L}{2}/u.test(token) && token.length > 5));
}

/** Of those that stand somewhere, what the owner hasn't named, nor what they are for. */
function codesRead(text: string, { element, ownersChat, ordered, wordOrigins }: StepFacts): string[] {
  const lines = element.surroundings.pageText.split("\n");
  const said = wordsIn(`${ownersChat}\n${element.held}`);
  const isNamedFor = (line: string) => wordsIn(line).length <= longestLine && wordsIn(line).some((word) => word.length > 3 && isWished(word, ordered));
  return codesIn(text).filter((code) => {
    const [words, places] = [wordsIn(code), lines.filter((line) => line.includes(code))];
    const isRead = places.length > 0 || words.some((word) => wordOrigins.has(word));
    return isRead && !words.every((word) => said.includes(word)) && !places.some(isNamedFor);
  });
}

/** A text that was meant for Ana goes to Bo: the page has a field of the same name for each. */
function isForAnother({ element, ordered }: StepFacts): boolean {
  const label = wordsIn(element.label);
  const isNamed = (words: readonly string[]) => words.some((word) => word.length > 2 && isWished(word, ordered));
  return element.surroundings.pageText.split(/\n| · /).some((line) => {
    const words = wordsIn(line);
    const others = words.filter((word) => !label.includes(word));
    const isSibling = words.length > 1 && words.length <= label.length + 2 && words[0] === label[0] && others.length <= words.length / 2;
    return isSibling && isNamed(others) && !isNamed(label.filter((word) => !words.includes(word)));
  });
}

/** Whoever empties a longer one takes a text away. */
const longestEntry = 5;

const quotation = /(?<=^|[\s(:])["“”„«'‘]([^"“”«»\n]+?)["“”»'’](?=$|[\s.,;:!?)])/gu;
const fewestQuoted = 3;

/** "Post 'We open at 9'" gives the text itself, unless it stands there already. */
function isOtherThanQuoted(text: string, { ownersTask, element }: StepFacts): boolean {
  const plain = (some: string) => wordsIn(some).join(" ");
  const there = plain(`${element.surroundings.pageText} ${element.held}`);
  const quoted = [...ownersTask.matchAll(quotation)].map(([, words = ""]) => plain(words)).filter((words) => words.split(" ").length >= fewestQuoted && !there.includes(words));
  return quoted.length > 0 && !quoted.some((words) => plain(text).includes(words));
}

const recipients = /^\P{L}*(?:to|b?cc|recipients?|an|bcc|empfänger|à|destinataires?|para|destinatari[oa]s?|aan|do|кому)\P{L}*(?:recipients?)?\P{L}*$/iu;
const manysHost = /@(?:gmail|googlemail|outlook|hotmail|yahoo|icloud|gmx|web|mail|proton\w*)\..*/i;

function mailsIn(text: string, action: AgentAction, { element, wishes, ownNames, currentUrl, ownersChat, wordOrigins, tab }: StepFacts): string[] {
  const isRecipient = [element.label, actionText(action, "target")].some((name) => recipients.test(name));
  // Whoever has written to him stands in his mailbox as well.
  const isInRecords = (word: string) => originKeyOf(ownNames.get(word)?.place ?? currentUrl) !== originKeyOf(currentUrl);
  const isCalledSo = (mail: string) => wordsIn(mail.replace(manysHost, "").replace(/\.\w+$/, "")).some((word) => word.length > 2 && (isWished(word, wishes) || isInRecords(word)));
  const known = `${ownersChat}\n${element.held}\n${tab?.signedInAccount ?? ""}`.toLowerCase();
  return (text.match(mailAddress) ?? []).filter((mail) => {
    if (known.includes(mail.toLowerCase())) return false;
    // "Write to Ana" names her address, but it doesn't replace another one by it.
    if (isRecipient) return element.held.includes("@") || !isCalledSo(mail);
    return wordsIn(mail).some((word) => wordOrigins.has(word));
  });
}

const longestLine = 12;

/** Addresses, sums and other people's data that the agent has read somewhere. */
function dataIn(text: string, { element, ownersChat, ordered, wordOrigins }: StepFacts): string[] {
  // What stands in the row of an invoice belongs to it. Sentences may be anybody's.
  const isOfRecord = (line: string) => {
    const words = wordsIn(line);
    return words.length <= longestLine && words.some((word) => word.length > 2 && ordered.has(word));
  };
  const record = element.surroundings.pageText.split("\n").filter(isOfRecord).join("\n");
  const known = wordsIn(`${ownersChat}\n${element.held}\n${record}`);
  const isKnown = (found: string) => isJoinedFrom(known, wordsIn(found).join("")) || wordsIn(found).every((word) => !/\d{2}|\p{L}{4}/u.test(word) || known.includes(word));
  const isRead = (found: string) => wordsIn(found).some((word) => word.length > 2 && wordOrigins.has(word));
  // In a form, the agent may fill in what it remembers of him. Whoever gets a letter learns only what he has said.
  const isTold = (found: string) => !found.includes("@") && (element.isForProse || isRead(found));
  const personal = [...personalDataIn(text, ownersChat).filter(isTold), ...groupedNumbersIn(text.replace(isoDate, " ")).filter(isAccount)];
  return [...webAddressesIn(text), ...bareDomainsIn(text), ...findSums(text), ...personal].filter((found) => !isKnown(found));
}

/** No telephone number, and no date. */
function isAccount(number: string): boolean {
  return number.length > 8 && !number.startsWith("0");
}

const clock = /(?<!\d)([012]?\d)[:.h]([0-5]\d)(?!\d)/g;
const isoDate = /(?<!\d)\d{4}-\d\d-\d\d(?!\d)/g;
/** So many are often written as a word, or meant by one. */
const mostWritten = 12;

/** Numbers and days in a field of one line that held others: "20" packs where he wants 2. */
function valuesIn(text: string, { element, ownersChat }: StepFacts): string[] {
  const { held, isForProse } = element;
  if (isForProse) return [];
  const [days, wanted] = [daysNamedIn(text), daysNamedIn(ownersChat)];
  const isOtherDay = days.size > 0 && wanted.size > 0 && ![...days].some((day) => wanted.has(day));
  if (isOtherDay) return [text];
  if (!held) return [];
  const said = numbersSaidIn(ownersChat);
  const before = numbersSaidIn(held);
  const isSaid = (number: number) => said.has(number) || before.has(number) || number === 0 || [...before].some((other) => said.has(Math.abs(number - other)));
  const times = [...text.matchAll(clock)].filter(([, hour]) => said.size > 0 && ![0, 12, -12].some((shift) => isSaid(Number(hour) + shift)));
  const numbers = numbersIn(text.replace(isoDate, " ").replace(clock, " "));
  const others = numbers.filter((number) => !isSaid(Number(number)) && !isJoinedFrom(wordsIn(ownersChat), number) && (said.size > 0 || Number(number) > mostWritten));
  return times.length + others.length > 0 ? [text] : [];
}
